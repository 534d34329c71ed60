#include "qtx/foundation/xml/MarkupSTL.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <memory>
#include <utility>

namespace ZELM::QTX {
namespace {

constexpr std::string_view kBlanks = " \t\n\r";
constexpr std::string_view kDelimiters = "<>=\\/?!";
constexpr std::string_view kBlanksAndDelimiters = " \t\n\r<>=\\/?!";

// As std::string_view::find, with the end of the text when there is none.
std::size_t Find(std::string_view text, std::string_view wanted, std::size_t from) {
  return std::min(text.find(wanted, from), text.size());
}

// A part of a tag: a name, a delimiter, or a text in double quotes, given without them. Empty at
// the end of the document.
struct Token {
  std::string_view text;
  std::size_t next;
  bool quoted = false;

  bool Is(char delimiter) const { return !quoted && text.starts_with(delimiter); }
};

Token ReadToken(std::string_view document, std::size_t from) {
  const std::size_t begin = std::min(document.find_first_not_of(kBlanks, from), document.size());
  if (begin == document.size()) return {{}, begin};
  if (document[begin] == '"') {
    const std::size_t end = Find(document, "\"", begin + 1);
    return {document.substr(begin + 1, end - begin - 1), std::min(end + 1, document.size()), true};
  }
  const bool isDelimiter = kDelimiters.find(document[begin]) != kDelimiters.npos;
  const std::size_t end =
      isDelimiter ? begin + 1
                  : std::min(document.find_first_of(kBlanksAndDelimiters, begin), document.size());
  return {document.substr(begin, end - begin), end};
}

// What ends a comment, a section or an instruction, of which the first token behind '<' is given;
// empty when it is a tag.
std::string_view EndOfSkipped(std::string_view document, const Token& token) {
  if (token.Is('?')) return "?>";
  if (!token.Is('!')) return {};
  return document[token.next] == '[' ? "]]>" : document[token.next] == '-' ? "-->" : ">";
}

// Moves the offset to the '<' of the next tag and gives the token behind it. Without one the offset
// ends on the markup that is at fault, or at the end of the document.
std::optional<Token> FindTag(std::string_view document, std::size_t& offset, std::string& error) {
  while (true) {
    offset = Find(document, "<", offset);
    if (offset == document.size()) {
      error = "Element tag not found";
      return std::nullopt;
    }
    const Token token = ReadToken(document, offset + 1);
    if (token.next == document.size()) {
      error = "Abrupt end within tag";
      return std::nullopt;
    }
    if (token.quoted) {
      error = "Tag starts with quote";
      return std::nullopt;
    }
    const std::string_view skippedEnd = EndOfSkipped(document, token);
    if (skippedEnd.empty()) return token;
    const std::size_t end = Find(document, skippedEnd, token.next);
    if (end == document.size()) {
      error = "End of tag not found";
      return std::nullopt;
    }
    offset = end + skippedEnd.size();
  }
}

// Callers may give a name with more behind it, such as "peak charge" or "peak[2]".
bool Matches(std::string_view token, std::string_view name) {
  return name.starts_with(token) &&
         (name.size() == token.size() ||
          std::string_view(" =/[").find(name[token.size()]) != std::string_view::npos);
}

// An attribute of a start tag; the value is missing unless it stands in double quotes.
struct AttributeText {
  std::string_view name;
  std::optional<std::string_view> value;
};

// The next attribute of a start tag. Moves the offset behind its name.
std::optional<AttributeText> NextAttribute(std::string_view document, std::size_t& offset) {
  while (true) {
    const Token name = ReadToken(document, offset);
    if (name.Is('>') || name.Is('/') || name.next == document.size()) return std::nullopt;
    offset = name.next;
    if (name.quoted || name.Is('=')) continue;
    const Token equals = ReadToken(document, offset);
    const Token value = ReadToken(document, equals.next);
    const bool hasValue = equals.Is('=') && value.quoted && document[value.next - 1] == '"';
    return AttributeText{name.text, hasValue ? std::optional(value.text) : std::nullopt};
  }
}

std::string Unescape(std::string_view text) {
  constexpr std::array<std::pair<std::string_view, char>, 5> kEntities{
      {{"&lt;", '<'}, {"&amp;", '&'}, {"&gt;", '>'}, {"&apos;", '\''}, {"&quot;", '"'}}};
  std::string plain;
  plain.reserve(text.size());
  while (!text.empty()) {
    const std::size_t ordinary = Find(text, "&", 0);
    plain += text.substr(0, ordinary);
    text.remove_prefix(ordinary);
    const auto* entity = std::ranges::find_if(
        kEntities, [&](const auto& candidate) { return text.starts_with(candidate.first); });
    if (entity != kEntities.end()) {
      plain += entity->second;
      text.remove_prefix(entity->first.size());
    } else if (!text.empty()) {
      plain += '&';
      text.remove_prefix(1);
    }
  }
  return plain;
}

using File = std::unique_ptr<std::FILE, decltype([](std::FILE* file) { std::fclose(file); })>;

std::optional<std::string> ReadFile(const char* path) {
  const File file(path != nullptr ? std::fopen(path, "rb") : nullptr);
  if (file == nullptr) return std::nullopt;
  std::string content;
  std::array<char, 65536> block;
  while (const std::size_t size = std::fread(block.data(), 1, block.size(), file.get())) {
    content.append(block.data(), size);
  }
  if (std::ferror(file.get())) return std::nullopt;
  return content;
}

}  // namespace

CMarkupSTL& CMarkupSTL::operator=(const CMarkupSTL& other) {
  if (&other == this) return *this;
  m_text = other.m_text;
  m_elements = other.m_elements;
  m_position = other.m_position;
  m_saved.clear();
  return *this;
}

bool CMarkupSTL::SetDoc(const char* text) { return Parse(text != nullptr ? text : ""); }

bool CMarkupSTL::Load(const char* path) {
  std::string text = ReadFile(path).value_or("");
  text.resize(Find(text, std::string_view("\0", 1), 0));
  return Parse(std::move(text));
}

bool CMarkupSTL::Save(const char* path) const {
  File file(path != nullptr ? std::fopen(path, "wb") : nullptr);
  if (file == nullptr) return false;
  const bool written = std::fwrite(m_text.data(), 1, m_text.size(), file.get()) == m_text.size();
  // A full disk may show only when the file is closed.
  return std::fclose(file.release()) == 0 && written;
}

bool CMarkupSTL::Parse(std::string text) {
  m_text = std::move(text);
  m_elements.assign(1, Element());
  m_position = {};
  m_saved.clear();
  if (m_text.empty()) return false;
  const bool parsed = ParseElement(0, 0, 0) != 0;
  if (!parsed) m_elements.assign(1, Element());
  return parsed;
}

// Parses the next element from an offset on, with all that it holds, and links it in as a child of
// parent. Gives its number, or 0. Nesting may be deep: the elements that are still open are the
// parents of the innermost one, so that no stack is needed.
int CMarkupSTL::ParseElement(int parent, int after, std::size_t from) {
  int open = parent;
  std::size_t offset = from;
  do {
    const std::optional<Token> token = FindTag(m_text, offset, m_error);
    if (!token) return 0;
    if (token->Is('/')) {
      if (open == parent || !ParseEndTag(m_elements[open], offset, token->next)) return 0;
      after = open;
      open = m_elements[open].parent;
      offset = m_elements[after].endTagEnd + 1;
      continue;
    }
    const std::size_t tagEnd = Find(m_text, ">", token->next);
    if (tagEnd == m_text.size()) {
      m_error = "End of tag not found";
      return 0;
    }
    after = Link(open, after, {offset, tagEnd, tagEnd - 1, tagEnd});
    if (m_text[tagEnd - 1] != '/') open = std::exchange(after, 0);
    offset = tagEnd + 1;
  } while (open != parent);
  return after;
}

bool CMarkupSTL::ParseEndTag(Element& element, std::size_t endTag, std::size_t afterSlash) {
  const std::string_view tagName = ReadToken(m_text, element.startTag + 1).text;
  const Token name = ReadToken(m_text, afterSlash);
  if (!Matches(name.text, tagName)) {
    m_error = "End tag does not correspond to " + std::string(tagName);
    return false;
  }
  const Token close = ReadToken(m_text, name.next);
  if (!close.Is('>')) {
    m_error = "End tag not completed for element " + std::string(tagName);
    return false;
  }
  element.endTag = endTag;
  element.endTagEnd = close.next - 1;
  return true;
}

// The link to the element behind the given one, or to the first child when there is none; and the
// same from the other end. Together they are the list of a parent's children.
int& CMarkupSTL::NextLink(int parent, int element) {
  return element != 0 ? m_elements[element].next : m_elements[parent].firstChild;
}
int& CMarkupSTL::PreviousLink(int parent, int element) {
  return element != 0 ? m_elements[element].previous : m_elements[parent].lastChild;
}

// Enters an element as a child of parent, behind the child `after` or as the first one.
int CMarkupSTL::Link(int parent, int after, Element element) {
  const int number = static_cast<int>(m_elements.size());
  element.parent = parent;
  element.previous = after;
  element.next = std::exchange(NextLink(parent, after), number);
  PreviousLink(parent, element.next) = number;
  m_elements.push_back(element);
  return number;
}

// The first match among an element and those behind it on its level.
int CMarkupSTL::FindFrom(int element, const char* name) const {
  const std::string_view wanted = name != nullptr ? name : "";
  while (element != 0 && !wanted.empty() && !Matches(TagName(element), wanted)) {
    element = m_elements[element].next;
  }
  return element;
}

// A removed element has no parent, not even the document.
bool CMarkupSTL::IsInDocument(int element) const {
  while (element > 0) element = m_elements[element].parent;
  return element == 0;
}

bool CMarkupSTL::FindElem(const char* name) {
  const int found = FindFrom(NextLink(0, m_position.element), name);
  if (found != 0) m_position = {found, 0};
  return found != 0;
}

bool CMarkupSTL::FindChildElem(const char* name) {
  if (m_position.element == 0 && !FindElem()) return false;
  const int found = FindFrom(NextLink(m_position.element, m_position.child), name);
  if (found != 0) m_position.child = found;
  return found != 0;
}

bool CMarkupSTL::IntoElem() {
  if (m_position.child == 0 && !FindChildElem()) return false;
  m_position = {m_position.child, 0};
  return true;
}

bool CMarkupSTL::OutOfElem() {
  const int parent = m_elements[m_position.element].parent;
  if (parent == 0) return false;
  m_position = {parent, m_position.element};
  return true;
}

bool CMarkupSTL::SavePos(const char* name) {
  if (m_position.element == 0 || name == nullptr) return false;
  m_saved[name] = m_position;
  return true;
}

bool CMarkupSTL::RestorePos(const char* name) {
  const auto saved = name != nullptr ? m_saved.find(name) : m_saved.end();
  if (saved == m_saved.end() || !IsInDocument(saved->second.element) ||
      !IsInDocument(saved->second.child)) {
    return false;
  }
  m_position = saved->second;
  return true;
}

bool CMarkupSTL::GetOffsets(int& start, int& end) const {
  const Element& element = m_elements[m_position.element];
  if (m_position.element == 0 || !std::in_range<int>(element.endTagEnd)) return false;
  start = static_cast<int>(element.startTag);
  end = static_cast<int>(element.endTagEnd);
  return true;
}

std::string CMarkupSTL::GetAttribName(int n) const {
  if (m_position.element == 0 || n < 0) return {};
  std::size_t offset = ReadToken(m_text, m_elements[m_position.element].startTag + 1).next;
  std::optional<AttributeText> attribute = NextAttribute(m_text, offset);
  while (attribute && n-- > 0) attribute = NextAttribute(m_text, offset);
  return attribute ? std::string(attribute->name) : std::string();
}

std::string CMarkupSTL::GetChildSubDoc() const {
  if (m_position.child == 0) return {};
  const std::size_t start = m_elements[m_position.child].startTag;
  return m_text.substr(start, EndWithLayout(m_position.child) - start);
}

std::string_view CMarkupSTL::TagName(int element) const {
  if (element == 0) return {};
  return ReadToken(m_text, m_elements[element].startTag + 1).text;
}

std::string CMarkupSTL::Data(int element) const {
  const Element& place = m_elements[element];
  if (element == 0 || place.firstChild != 0 || place.IsEmptyTag()) return {};
  const std::size_t begin = place.startTagEnd + 1;
  const std::string_view content = std::string_view(m_text).substr(begin, place.endTag - begin);

  constexpr std::string_view kSection = "<![CDATA[";
  std::string_view section =
      content.substr(std::min(content.find_first_not_of(kBlanks), content.size()));
  if (section.starts_with(kSection)) {
    section.remove_prefix(kSection.size());
    const std::size_t end = section.find("]]>");
    if (end != section.npos) return std::string(section.substr(0, end));
  }
  return Unescape(content);
}

std::string CMarkupSTL::Attribute(int element, const char* name) const {
  const auto value = FindAttribute(element, name);
  return value ? Unescape(*value) : std::string();
}

// The value in the text of the first attribute of that name that has one.
std::optional<std::string_view> CMarkupSTL::FindAttribute(int element, const char* name) const {
  if (element == 0 || name == nullptr) return std::nullopt;
  std::size_t offset = ReadToken(m_text, m_elements[element].startTag + 1).next;
  while (const auto attribute = NextAttribute(m_text, offset)) {
    if (attribute->value && Matches(attribute->name, name)) return attribute->value;
  }
  return std::nullopt;
}

// Where the markup that follows an element begins.
std::size_t CMarkupSTL::EndWithLayout(int element) const {
  return Find(m_text, "<", m_elements[element].endTagEnd);
}

}  // namespace ZELM::QTX
