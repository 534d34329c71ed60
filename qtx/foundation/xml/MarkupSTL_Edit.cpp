// Editing: every operation changes the text through Splice(), which keeps the index in step.

#include "qtx/foundation/xml/MarkupSTL.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

constexpr const char* kLineBreak = "\r\n";

// The text from its first element on, without an instruction such as "<?xml ... ?>" before it.
std::string_view WithoutInstruction(std::string_view text) {
  const std::size_t start = text.find('<');
  if (start == text.npos) return {};
  if (!text.substr(start).starts_with("<?")) return text.substr(start);
  const std::size_t close = text.find('>', start);
  if (close == text.npos) return {};
  if (text[close - 1] != '?') return text;
  const std::size_t element = text.find('<', close);
  return element != text.npos ? text.substr(element) : std::string_view();
}

}  // namespace

std::string internal::EscapeMarkup(const char* text, bool quotes) {
  std::string escaped;
  for (; text != nullptr && *text != '\0'; ++text) {
    switch (*text) {
      case '<':
        escaped += "&lt;";
        break;
      case '&':
        escaped += "&amp;";
        break;
      case '>':
        escaped += "&gt;";
        break;
      case '\'':
        escaped += quotes ? "&apos;" : "'";
        break;
      case '"':
        escaped += quotes ? "&quot;" : "\"";
        break;
      default:
        escaped += *text;
    }
  }
  return escaped;
}

bool CMarkupSTL::AddElem(const char* name, const char* data) {
  const int parent = m_elements[m_position.element].parent;
  if (parent == 0) {
    if (IsWellFormed()) return false;
    SetDoc(nullptr);
  }
  m_position = {Add(parent, m_position.element, name, data), 0};
  return true;
}

bool CMarkupSTL::AddChildElem(const char* name, const char* data) {
  return AddChild(PlaceForAdding(), name, data);
}
bool CMarkupSTL::InsertChildElem(const char* name, const char* data) {
  return AddChild(PlaceForInserting(), name, data);
}
bool CMarkupSTL::AddChildSubDoc(const char* text) { return AddSubDoc(PlaceForAdding(), text); }
bool CMarkupSTL::InsertChildSubDoc(const char* text) {
  return AddSubDoc(PlaceForInserting(), text);
}

bool CMarkupSTL::AddAttrib(const char* name, const char* value) {
  return AddAttribute(m_position.element, name, value);
}
bool CMarkupSTL::AddChildAttrib(const char* name, const char* value) {
  return AddAttribute(m_position.child, name, value);
}
bool CMarkupSTL::SetAttrib(const char* name, const char* value) {
  return SetAttribute(m_position.element, name, value);
}
bool CMarkupSTL::SetChildAttrib(const char* name, const char* value) {
  return SetAttribute(m_position.child, name, value);
}

bool CMarkupSTL::SetData(const char* data, int cdata) {
  return SetElementData(m_position.element, data, cdata != 0);
}
bool CMarkupSTL::SetChildData(const char* data, int cdata) {
  return SetElementData(m_position.child, data, cdata != 0);
}

bool CMarkupSTL::RemoveElem() {
  if (m_position.element == 0) return false;
  m_position = {Remove(m_position.element), 0};
  return true;
}
bool CMarkupSTL::RemoveChildElem() {
  if (m_position.child == 0) return false;
  m_position.child = Remove(m_position.child);
  return true;
}

// The child behind which a new one goes, or 0 for the front.
int CMarkupSTL::PlaceForAdding() const {
  return m_position.child != 0 ? m_position.child : m_elements[m_position.element].lastChild;
}
int CMarkupSTL::PlaceForInserting() const { return m_elements[m_position.child].previous; }

bool CMarkupSTL::AddChild(int after, const char* name, const char* data) {
  if (m_position.element == 0) return false;
  m_position.child = Add(m_position.element, after, name, data);
  return true;
}

int CMarkupSTL::Add(int parent, int after, const char* name, const char* data) {
  const std::string tag = name != nullptr ? name : "";
  const std::string content = EscapeMarkup(data, false);
  std::string text = "<" + tag;
  Element element;
  if (content.empty()) {
    element.endTag = text.size();
    element.startTagEnd = element.endTagEnd = element.endTag + 1;
    text += "/>";
  } else {
    element.startTagEnd = text.size();
    text += ">" + content;
    element.endTag = text.size();
    text += "</" + tag + ">";
    element.endTagEnd = text.size() - 1;
  }
  const std::size_t place = InsertText(parent, after, text + kLineBreak);
  element.startTag += place;
  element.startTagEnd += place;
  element.endTag += place;
  element.endTagEnd += place;
  return Link(parent, after, element);
}

// The text is parsed between tags of its own first: its tags must not pair with those around it.
bool CMarkupSTL::AddSubDoc(int after, const char* text) {
  if (m_position.element == 0 || text == nullptr) return false;
  const std::string fragment(WithoutInstruction(text));
  CMarkupSTL alone;
  if (!alone.Parse("<fragment>" + fragment + "</fragment>")) {
    m_error = alone.m_error;
    return false;
  }
  const Element& whole = alone.m_elements[alone.m_elements[0].firstChild];
  if (whole.firstChild == 0 || whole.endTagEnd + 1 != alone.m_text.size()) return false;

  const int parent = m_position.element;
  std::size_t place = InsertText(parent, after, fragment);
  int last = after;
  for (int child = whole.firstChild; child != 0; child = alone.m_elements[child].next) {
    last = ParseElement(parent, last, place);
    place = m_elements[last].endTagEnd + 1;
  }
  m_position.child = NextLink(parent, after);
  return true;
}

bool CMarkupSTL::AddAttribute(int element, const char* name, const char* value) {
  if (element == 0 || name == nullptr) return false;
  const Element& place = m_elements[element];
  const std::size_t tagEnd = place.IsEmptyTag() ? place.endTag : place.startTagEnd;
  Splice(element, place.firstChild, tagEnd, 0,
         " " + std::string(name) + "=\"" + EscapeMarkup(value, true) + "\"");
  return true;
}

bool CMarkupSTL::SetAttribute(int element, const char* name, const char* value) {
  const auto old = FindAttribute(element, name);
  if (!old) return AddAttribute(element, name, value);
  const std::size_t begin = old->data() - m_text.data();
  const Element& place = m_elements[element];
  // A value with a '>' in it reaches beyond its tag, maybe into other elements.
  if (begin + old->size() > place.startTagEnd) return false;
  Splice(element, place.firstChild, begin, old->size(), EscapeMarkup(value, true));
  return true;
}

bool CMarkupSTL::SetElementData(int element, const char* data, bool cdata) {
  const Element& place = m_elements[element];
  if (element == 0 || place.firstChild != 0) return false;
  const std::string plain = data != nullptr ? data : "";
  const bool asSection = cdata && plain.find("]]>") == plain.npos;
  const std::string content = asSection ? "<![CDATA[" + plain + "]]>" : EscapeMarkup(data, false);
  if (place.IsEmptyTag()) {
    FillEmptyTag(element, content);
  } else {
    const std::size_t begin = place.startTagEnd + 1;
    Splice(element, 0, begin, place.endTag - begin, content);
  }
  return true;
}

// Gives the element before the removed one.
int CMarkupSTL::Remove(int element) {
  Element& removed = m_elements[element];
  NextLink(removed.parent, removed.previous) = removed.next;
  PreviousLink(removed.parent, removed.next) = removed.previous;
  const std::size_t length = EndWithLayout(element) - removed.startTag;
  Splice(removed.parent, removed.next, removed.startTag, length, "");
  removed.parent = kRemoved;
  return removed.previous;
}

// Puts the text of a new child of parent in its place and tells where that is.
std::size_t CMarkupSTL::InsertText(int parent, int after, const std::string& text) {
  const Element& enclosing = m_elements[parent];
  if (enclosing.IsEmptyTag()) {
    FillEmptyTag(parent, kLineBreak + text);
    return enclosing.startTagEnd + 1 + std::string_view(kLineBreak).size();
  }
  const int next = NextLink(parent, after);
  const std::size_t place = after != 0  ? EndWithLayout(after)
                            : next != 0 ? m_elements[next].startTag
                                        : enclosing.endTag;
  Splice(parent, next, place, 0, text);
  return place;
}

// Turns "<tag/>" into "<tag>content</tag>".
void CMarkupSTL::FillEmptyTag(int element, const std::string& content) {
  const std::size_t slash = m_elements[element].endTag;
  Splice(element, 0, slash, 1, ">" + content + "</" + std::string(TagName(element)));
  m_elements[element].startTagEnd = slash;
  m_elements[element].endTag = slash + 1 + content.size();
}

// Replaces a stretch of the text and moves all offsets behind it. The stretch lies in parent, the
// innermost such element, and next is the first of its children behind the stretch, or 0. Only the
// elements that enclose the stretch and those behind it are visited, so that adding to the end of a
// large document is cheap.
void CMarkupSTL::Splice(int parent, int next, std::size_t from, std::size_t length,
                        const std::string& text) {
  m_text.replace(from, length, text);
  const auto move = [&](Element& element) {
    for (std::size_t* offset :
         {&element.startTag, &element.startTagEnd, &element.endTag, &element.endTagEnd}) {
      if (*offset >= from + length) *offset = *offset - length + text.size();
    }
  };
  for (int enclosing = parent; enclosing != 0; enclosing = m_elements[enclosing].parent) {
    move(m_elements[enclosing]);
  }
  int behind = next != 0 ? next : NextBehind(parent);
  while (behind != 0) {
    move(m_elements[behind]);
    const int child = m_elements[behind].firstChild;
    behind = child != 0 ? child : NextBehind(behind);
  }
}

// The next element of the document that is not inside the given one.
int CMarkupSTL::NextBehind(int element) const {
  while (element != 0 && m_elements[element].next == 0) element = m_elements[element].parent;
  return m_elements[element].next;
}

}  // namespace ZELM::QTX
