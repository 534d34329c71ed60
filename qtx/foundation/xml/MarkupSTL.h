#pragma once

#include <cstddef>
#include <deque>
#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace ZELM::QTX {

// An XML document in memory: its text, and an index of the elements in it. Callers move through the
// elements, read their tags, attributes and data, and edit the text in place.
//
// The position is a current element and one of its children, the current child; either may be
// missing. The operations with Child in their name work on the current child.
//
//   CMarkupSTL peaks;
//   peaks.AddElem("peaks");
//   peaks.AddChildElem("peak", "1045.56");
//   peaks.AddChildAttrib("charge", "2");
//   peaks.Save("peaks.xml");
//
//   CMarkupSTL stored;
//   if (!stored.Load("peaks.xml") || !stored.FindElem("peaks")) return false;
//   while (stored.FindChildElem("peak")) masses.push_back(stored.GetChildData());
//
// The text is taken byte by byte, whatever its encoding. Only the first element and what it holds
// are indexed. A start tag ends at its first '>', and attribute values stand in double quotes.
//
// Loading, walking and writing a document from its start to its end take time in proportion to its
// size; an edit further up moves the text behind it and the places of the elements in there.
class CMarkupSTL {
 public:
  CMarkupSTL() : CMarkupSTL(nullptr) {}
  explicit CMarkupSTL(const char* text) { SetDoc(text); }
  virtual ~CMarkupSTL() = default;

  // Copies take over the document and the position. Saved positions are forgotten, and the error
  // text stays that of each object.
  CMarkupSTL(const CMarkupSTL& other) { *this = other; }
  CMarkupSTL& operator=(const CMarkupSTL& other);

  // Replaces the document. False when the text does not start with a complete element; the
  // document then has no elements, and GetError() tells why.
  bool SetDoc(const char* text);
  std::string GetDoc() const { return m_text; }
  // What was wrong with the last text that could not be parsed.
  std::string GetError() const { return m_error; }
  bool IsWellFormed() const { return m_elements[0].firstChild != 0; }

  // A file that cannot be read leaves an empty document.
  bool Load(const char* path);
  bool Save(const char* path) const;

  void ResetPos() { m_position = {}; }
  void ResetChildPos() { m_position.child = 0; }

  // Go to the next element of that name, or of any name, behind the current one on its level; from
  // the first one when there is no current one. Without a match the position stays.
  bool FindElem(const char* name = nullptr);
  bool FindChildElem(const char* name = nullptr);

  // The current child, or the first one, becomes the current element; and back.
  bool IntoElem();
  bool OutOfElem();

  // Keep a position under a name. It holds while the document is edited, until one of its elements
  // is removed.
  bool SavePos(const char* name);
  bool RestorePos(const char* name);

  // The places of the first and the last character of the current element in the text.
  bool GetOffsets(int& start, int& end) const;

  // Empty when there is no such element or attribute.
  std::string GetTagName() const { return std::string(TagName(m_position.element)); }
  std::string GetChildTagName() const { return std::string(TagName(m_position.child)); }
  std::string GetData() const { return Data(m_position.element); }
  std::string GetChildData() const { return Data(m_position.child); }
  std::string GetAttrib(const char* name) const { return Attribute(m_position.element, name); }
  std::string GetChildAttrib(const char* name) const { return Attribute(m_position.child, name); }
  // The name of attribute number n of the current element, counted from 0.
  std::string GetAttribName(int n) const;
  // The text of the current child, with the line break or other text behind it.
  std::string GetChildSubDoc() const;

  // Add an element behind the current one and go to it. A document has one element at the top.
  // Data is escaped. Names are written as they are: with one that is no XML name, the document
  // cannot be read again.
  bool AddElem(const char* name, const char* data = nullptr);
  // Add a child behind the current child, or as the last one.
  bool AddChildElem(const char* name, const char* data = nullptr);
  // Insert a child before the current child, or as the first one.
  bool InsertChildElem(const char* name, const char* data = nullptr);
  // The same with the text of a whole element and all that it holds. Of several elements the first
  // becomes the current child.
  bool AddChildSubDoc(const char* text);
  bool InsertChildSubDoc(const char* text);

  // Add appends an attribute even when there is one of that name, Set replaces the value of the
  // first one.
  bool AddAttrib(const char* name, const char* value);
  bool AddChildAttrib(const char* name, const char* value);
  bool SetAttrib(const char* name, const char* value);
  bool SetChildAttrib(const char* name, const char* value);

  // Replace the data of an element without children; as a CDATA section when cdata is not 0 and the
  // data allows it.
  bool SetData(const char* data, int cdata = 0);
  bool SetChildData(const char* data, int cdata = 0);

  // Remove the element and go to the one before it, if any.
  bool RemoveElem();
  bool RemoveChildElem();

 private:
  // The places of an element in the text and its neighbours in the index. Entry 0 of the index
  // stands for the document; as a neighbour, 0 means none. Removed elements keep their entries,
  // with kRemoved as the parent of the topmost one, so that saved positions can tell.
  static constexpr int kRemoved = -1;
  struct Element {
    // The '<' and the '>' of both tags. "<tag/>" has its '/' and its '>' as the end tag.
    std::size_t startTag = 0;
    std::size_t startTagEnd = 0;
    std::size_t endTag = 0;
    std::size_t endTagEnd = 0;
    int parent = 0;
    int previous = 0;
    int next = 0;
    int firstChild = 0;
    int lastChild = 0;

    bool IsEmptyTag() const { return endTag < startTagEnd; }
  };

  struct Position {
    int element = 0;
    int child = 0;
  };

  // Parsing
  bool Parse(std::string text);
  int ParseElement(int parent, int after, std::size_t from);
  bool ParseEndTag(Element& element, std::size_t endTag, std::size_t afterSlash);

  // The index
  int Link(int parent, int after, Element element);
  int& NextLink(int parent, int element);
  int& PreviousLink(int parent, int element);
  int FindFrom(int element, const char* name) const;
  int NextBehind(int element) const;
  bool IsInDocument(int element) const;

  // Reading
  std::string_view TagName(int element) const;
  std::string Data(int element) const;
  std::string Attribute(int element, const char* name) const;
  std::optional<std::string_view> FindAttribute(int element, const char* name) const;
  std::size_t EndWithLayout(int element) const;

  // Editing
  int PlaceForAdding() const;
  int PlaceForInserting() const;
  int Add(int parent, int after, const char* name, const char* data);
  bool AddChild(int after, const char* name, const char* data);
  bool AddSubDoc(int after, const char* text);
  bool AddAttribute(int element, const char* name, const char* value);
  bool SetAttribute(int element, const char* name, const char* value);
  bool SetElementData(int element, const char* data, bool cdata);
  int Remove(int element);
  std::size_t InsertText(int parent, int after, const std::string& text);
  void FillEmptyTag(int element, const std::string& content);
  void Splice(int parent, int next, std::size_t from, std::size_t length, const std::string& text);

  std::string m_text;
  std::deque<Element> m_elements{1};  // large documents grow it without copies
  Position m_position;
  std::map<std::string, Position> m_saved;
  std::string m_error;
};

namespace internal {

// The text with entities in place of markup characters. The quotes need them in attribute values
// only. A null text is an empty one.
std::string EscapeMarkup(const char* text, bool quotes);

}  // namespace internal

}  // namespace ZELM::QTX
