/*
 * Exercises the markup document through its public calls alone, from reading and moving to
 * editing, files and malformed text. The smaller tests pin down exact texts, error messages and
 * return values for documents written out in the code. Describe() flattens a document into strings
 * by walking it, so that two documents can be compared with one assertion. RandomEditor makes
 * seeded random edits, and the two tests at the end use both: one compares an edited document with
 * a fresh parse of its own text, the other feeds in scrambled markup.
 */
#include "qtx/foundation/xml/MarkupSTL.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <random>
#include <string>
#include <vector>

#include "qtx/testing/ScratchFolder.h"

namespace ZELM::QTX {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Everything that a caller can see of the elements of a document, in their order.
std::vector<std::string> Describe(CMarkupSTL document) {
  std::vector<std::string> elements;
  // A copy keeps the current position of its original, so the walk must first go back to the
  // start; the caller's own position is not touched.
  document.ResetPos();
  bool found = document.FindElem();
  while (found) {
    int start = 0;
    int end = 0;
    EXPECT_TRUE(document.GetOffsets(start, end));
    std::string text = document.GetTagName() + " " + std::to_string(start) + "-" +
                       std::to_string(end) + " data:" + document.GetData();
    for (int n = 0; n < 20 && !document.GetAttribName(n).empty(); ++n) {
      const std::string name = document.GetAttribName(n);
      text += " " + name + "=" + document.GetAttrib(name.c_str());
    }
    elements.push_back(text);
    found = document.IntoElem();
    // A leaf has nothing to go into, so the walk climbs until a further sibling turns up.
    // OutOfElem() leaves the element just left as the current child, and FindChildElem() goes on
    // behind it. In <a><b/><c/></a> this visits a and b, notes "behind b", climbs to a, finds c,
    // notes "behind c", climbs again and, with no child left, notes a with the text of c, the last
    // child found. OutOfElem() then fails at the root, which ends both loops.
    while (!found) {
      elements.push_back("behind " + document.GetTagName() + ":" + document.GetChildSubDoc());
      if (!document.OutOfElem()) break;
      found = document.FindChildElem() && document.IntoElem();
    }
  }
  return elements;
}

TEST(MarkupSTL, ReadsElementsAttributesAndData) {
  CMarkupSTL xml(
      "<?xml version=\"1.0\"?><!-- <no/> -->\n"
      "<run id=\"7 &amp; 8\" empty note=\"\">\n"
      "  <peak>t&amp;u</peak><none/>\n"
      "  <raw> <![CDATA[x<y&amp;]]> </raw><odd>&lt;&#65;&</odd>\n"
      "</run>");
  ASSERT_TRUE(xml.IsWellFormed()) << xml.GetError();
  ASSERT_TRUE(xml.FindElem("run"));
  EXPECT_EQ(xml.GetAttrib("id"), "7 & 8");
  EXPECT_EQ(xml.GetAttrib("empty"), "") << "an attribute without a value takes no other text";
  EXPECT_EQ(xml.GetAttribName(2), "note");
  EXPECT_EQ(xml.GetAttribName(3), "");
  EXPECT_EQ(xml.GetAttribName(-1), "");
  EXPECT_EQ(xml.GetData(), "") << "it has children";

  ASSERT_TRUE(xml.FindChildElem("peak and more text"));
  EXPECT_EQ(xml.GetChildData(), "t&u");
  ASSERT_TRUE(xml.FindChildElem());
  EXPECT_EQ(xml.GetChildTagName(), "none");
  EXPECT_EQ(xml.GetChildData(), "");
  EXPECT_FALSE(xml.FindChildElem("peak")) << "the search goes forward only";
  EXPECT_EQ(xml.GetChildTagName(), "none");
  ASSERT_TRUE(xml.FindChildElem("raw"));
  // Only the section counts, not the blanks around it, and entities in it stay as written.
  EXPECT_EQ(xml.GetChildData(), "x<y&amp;");
  ASSERT_TRUE(xml.FindChildElem("odd"));
  EXPECT_EQ(xml.GetChildData(), "<&#65;&");
  EXPECT_EQ(xml.GetChildSubDoc(), "<odd>&lt;&#65;&</odd>\n");
}

TEST(MarkupSTL, ReadsAttributeValuesWithinTheirTag) {
  CMarkupSTL xml("<a single='1' b = \"2\" c=\"x>y\" d=\"4\">\"5\"</a>");
  ASSERT_TRUE(xml.FindElem("a"));
  EXPECT_EQ(xml.GetAttrib("single"), "");
  EXPECT_EQ(xml.GetAttrib("b"), "2");
  EXPECT_EQ(xml.GetAttrib("c"), "x>y");
  EXPECT_EQ(xml.GetAttrib("d"), "4");
  EXPECT_FALSE(xml.SetAttrib("c", "z")) << "the tag ends inside this value";

  xml.SetDoc("<a b>\"text\"</a>");
  xml.FindElem("a");
  EXPECT_EQ(xml.GetAttrib("b"), "");
  // The b without a value cannot be replaced, so a second b is added, and reading b then gives the
  // value of that one.
  EXPECT_TRUE(xml.SetAttrib("b", "1"));
  EXPECT_EQ(xml.GetDoc(), "<a b b=\"1\">\"text\"</a>");
  EXPECT_EQ(xml.GetAttrib("b"), "1");
}

TEST(MarkupSTL, MovesThroughTheLevels) {
  CMarkupSTL xml("<a><b><c/></b><d/></a>");
  EXPECT_TRUE(xml.IntoElem()) << "from nowhere into the first child of the root element";
  EXPECT_EQ(xml.GetTagName(), "b");
  EXPECT_TRUE(xml.FindElem("d"));
  EXPECT_FALSE(xml.IntoElem());
  EXPECT_EQ(xml.GetTagName(), "d");
  EXPECT_TRUE(xml.OutOfElem());
  EXPECT_EQ(xml.GetTagName() + xml.GetChildTagName(), "ad");
  EXPECT_FALSE(xml.OutOfElem());
  xml.ResetChildPos();
  EXPECT_TRUE(xml.FindChildElem());
  EXPECT_EQ(xml.GetChildTagName(), "b");
}

TEST(MarkupSTL, TellsWhyATextCannotBeParsed) {
  const std::string longName(5000, 'n');
  const struct {
    std::string text, error;
  } kCases[] = {
      {"text only", "Element tag not found"},
      {"<a>", "Element tag not found"},
      {"<a><b></a>", "End tag does not correspond to b"},
      {"<" + longName + "></x>", "End tag does not correspond to " + longName},
      {"<a></a b>", "End tag not completed for element a"},
      {"<a></a", "End tag not completed for element a"},
      {"<\"a\"></a>", "Tag starts with quote"},
      {"<a><", "Abrupt end within tag"},
      {"<!-- <a/>", "End of tag not found"},
      {"<a b", "End of tag not found"},
  };
  for (const auto& [text, error] : kCases) {
    CMarkupSTL xml;
    EXPECT_FALSE(xml.SetDoc(text.c_str()));
    EXPECT_EQ(xml.GetError(), error) << text;
    EXPECT_FALSE(xml.IsWellFormed());
    EXPECT_FALSE(xml.FindElem());
    EXPECT_EQ(xml.GetDoc(), text);
    EXPECT_TRUE(xml.SetDoc("<a/>"));
    EXPECT_EQ(xml.GetError(), error) << "kept until the next failure";
  }
}

// A parser or destructor that called itself once per level would be likely to exhaust the stack at
// this depth.
TEST(MarkupSTL, ParsesDeepNesting) {
  constexpr int kDepth = 500000;
  std::string text;
  for (int i = 0; i < kDepth; ++i) text += "<a>";
  EXPECT_FALSE(CMarkupSTL(text.c_str()).IsWellFormed());
  for (int i = 0; i < kDepth; ++i) text += "</a>";
  EXPECT_TRUE(CMarkupSTL(text.c_str()).IsWellFormed());
}

TEST(MarkupSTL, SavedPositionsNeverOutliveTheirElements) {
  CMarkupSTL xml("<a><b><c/></b><d/></a>");
  EXPECT_FALSE(xml.SavePos("nowhere"));
  xml.IntoElem();
  xml.FindChildElem();
  EXPECT_TRUE(xml.SavePos("in b"));
  xml.IntoElem();
  EXPECT_TRUE(xml.SavePos("c"));
  xml.ResetPos();
  EXPECT_TRUE(xml.RestorePos("in b"));
  EXPECT_EQ(xml.GetTagName() + xml.GetChildTagName(), "bc");
  EXPECT_FALSE(xml.RestorePos("never saved"));
  EXPECT_FALSE(xml.RestorePos(nullptr));

  CMarkupSTL copy(xml);
  EXPECT_EQ(copy.GetChildTagName(), "c");
  EXPECT_FALSE(copy.RestorePos("c"));

  // Removing b takes c with it, so both saved positions become invalid, including the one on c,
  // which was not removed by itself.
  EXPECT_TRUE(xml.RemoveElem());
  EXPECT_FALSE(xml.RestorePos("c"));
  EXPECT_FALSE(xml.RestorePos("in b"));
  copy.SavePos("b");
  copy = CMarkupSTL("<a/>");
  EXPECT_FALSE(copy.RestorePos("b"));
}

TEST(MarkupSTL, LoadsAndSavesFiles) {
  const internal::ScratchFolder folder;
  const std::string path = folder.Path("markup.xml");
  CMarkupSTL xml("<a>\r\n\xff</a>\n");
  ASSERT_TRUE(xml.Save(path.c_str()));
  CMarkupSTL loaded;
  EXPECT_TRUE(loaded.Load(path.c_str()));
  EXPECT_EQ(loaded.GetDoc(), xml.GetDoc());

  std::ofstream(path, std::ios::binary) << "<a/>" << '\0' << "rest";
  EXPECT_TRUE(loaded.Load(path.c_str()));
  EXPECT_EQ(loaded.GetDoc(), "<a/>");

  EXPECT_TRUE(CMarkupSTL().Save(path.c_str()));
  EXPECT_EQ(std::filesystem::file_size(path), 0u);
  std::filesystem::remove(path);
  for (const char* unreadable : {path.c_str(), "/", static_cast<const char*>(nullptr)}) {
    // A missing file, a folder and a null path take their turns here. The document is filled anew
    // each time, so that the empty text shows that the failed load cleared it.
    loaded.SetDoc("<a/>");
    EXPECT_FALSE(loaded.Load(unreadable));
    EXPECT_EQ(loaded.GetDoc(), "");
    EXPECT_FALSE(xml.Save("/"));
  }
}

TEST(MarkupSTL, WritesALinePerElement) {
  CMarkupSTL xml;
  EXPECT_FALSE(xml.AddChildElem("a"));
  EXPECT_TRUE(xml.AddElem("root"));
  EXPECT_FALSE(xml.AddElem("second"));
  EXPECT_TRUE(xml.AddChildElem("a", "1"));
  EXPECT_TRUE(xml.AddChildElem("b"));
  EXPECT_TRUE(xml.AddChildAttrib("k", "x&y"));
  EXPECT_EQ(xml.GetDoc(), "<root>\r\n<a>1</a>\r\n<b k=\"x&amp;y\"/>\r\n</root>\r\n");
  xml.ResetChildPos();
  EXPECT_TRUE(xml.InsertChildElem("first"));
  EXPECT_TRUE(xml.IntoElem());
  // AddElem() puts its element behind the current one, not at the end, so next lands between first
  // and a.
  EXPECT_TRUE(xml.AddElem("next"));
  EXPECT_EQ(xml.GetDoc(),
            "<root>\r\n<first/>\r\n<next/>\r\n<a>1</a>\r\n<b k=\"x&amp;y\"/>\r\n</root>\r\n");
}

TEST(MarkupSTL, ChangesAttributesAndData) {
  CMarkupSTL xml("<a k=\"1\" l=\"2\"><b/></a>");
  xml.FindElem();
  EXPECT_TRUE(xml.SetAttrib("k", "'\""));
  // Adding does not look for an attribute of the same name, so k appears twice; setting m finds
  // none and falls back to adding.
  EXPECT_TRUE(xml.AddAttrib("k", "3"));
  EXPECT_TRUE(xml.SetAttrib("m", "4"));
  EXPECT_FALSE(xml.SetData("text")) << "it has children";
  EXPECT_FALSE(xml.SetChildData("text")) << "there is no current child";
  xml.FindChildElem();
  // A text that ends in ]] still fits into a section: in ]]]]> the first ]]> is the closing one.
  EXPECT_TRUE(xml.SetChildData("<&]]", 1));
  EXPECT_EQ(xml.GetChildData(), "<&]]");
  EXPECT_EQ(xml.GetDoc(),
            "<a k=\"&apos;&quot;\" l=\"2\" k=\"3\" m=\"4\"><b><![CDATA[<&]]]]></b></a>");
  // This text would close the section early, so it is escaped instead in spite of the flag.
  EXPECT_TRUE(xml.SetChildData("]]>", 1));
  EXPECT_EQ(xml.GetChildData(), "]]>");
  EXPECT_THAT(xml.GetDoc(), HasSubstr("<b>]]&gt;</b>"));
}

TEST(MarkupSTL, RemovingGoesToTheElementBefore) {
  CMarkupSTL xml("<?xml?><a><b/> <c/> <d/></a>");
  xml.FindElem();
  xml.FindChildElem("c");
  EXPECT_TRUE(xml.RemoveChildElem());
  EXPECT_EQ(xml.GetChildTagName(), "b");
  EXPECT_EQ(xml.GetDoc(), "<?xml?><a><b/> <d/></a>");
  xml.IntoElem();
  EXPECT_TRUE(xml.RemoveElem());
  EXPECT_FALSE(xml.RemoveElem());
  EXPECT_TRUE(xml.FindElem());
  EXPECT_EQ(xml.GetTagName(), "a") << "with no element before, searches start at the root element";
  EXPECT_TRUE(xml.RemoveElem());
  EXPECT_FALSE(xml.IsWellFormed());
  // Without a root element AddElem() empties the document first, so the leftover <?xml?>
  // disappears.
  EXPECT_TRUE(xml.AddElem("new"));
  EXPECT_EQ(xml.GetDoc(), "<new/>\r\n");
}

TEST(MarkupSTL, TakesWholeElementsAsText) {
  CMarkupSTL xml("<a><a/></a>");
  xml.FindElem();
  // Everything before the first < is dropped, then the instruction and the blank behind it.
  EXPECT_TRUE(xml.AddChildSubDoc("text <?xml?> <b><c/></b>\n"));
  EXPECT_EQ(xml.GetChildTagName(), "b");
  EXPECT_TRUE(xml.InsertChildSubDoc("<d/><!-- <e> -->"));
  xml.ResetChildPos();
  EXPECT_TRUE(xml.FindChildElem("a"));
  xml.IntoElem();
  EXPECT_TRUE(xml.AddChildSubDoc("<f/>"));
  const std::string text = "<a><a>\r\n<f/></a><d/><!-- <e> --><b><c/></b>\n</a>";
  EXPECT_EQ(xml.GetDoc(), text);
  EXPECT_EQ(Describe(xml), Describe(CMarkupSTL(text.c_str())));

  // What would pair with the tags around it is refused.
  for (const char* fragment :
       {"<a>", "<a><b/>", "<b/></a>", "<b/></fragment><fragment>", "<b/><!--", "<b/> <", "", "text",
        "<!-- no element -->", "<?xml", "<?xml?>", static_cast<const char*>(nullptr)}) {
    // The fragment that closes and reopens "fragment" is the subtle case: it would end the element
    // that AddSubDoc() wraps around the text too early, and that element must reach to the end. A
    // refused text must leave the document as it was.
    EXPECT_FALSE(xml.AddChildSubDoc(fragment)) << fragment;
    EXPECT_EQ(xml.GetDoc(), text);
  }
}

TEST(MarkupSTL, TakesSeveralElementsAsText) {
  CMarkupSTL xml("<a><b/></a>");
  xml.FindElem();
  EXPECT_TRUE(xml.InsertChildSubDoc("<c/> <d><e/></d>\n"));
  EXPECT_EQ(xml.GetDoc(), "<a><c/> <d><e/></d>\n<b/></a>");
  // The first of the new elements becomes the current child, so a search goes on to the second.
  EXPECT_EQ(xml.GetChildTagName(), "c");
  EXPECT_TRUE(xml.FindChildElem());
  EXPECT_EQ(xml.GetChildTagName(), "d");
}

// Edits at random places. The texts hold everything that has to be escaped.
class RandomEditor {
 public:
  // A fixed seed repeats the same edits in each run with the same library;
  // uniform_int_distribution may give other numbers in another.
  explicit RandomEditor(unsigned int seed) : m_random(seed) {}

  void Edit(CMarkupSTL& xml) {
    Move(xml);
    const std::string name(1, "abcd"[Pick(4)]);
    const std::string text = Text();
    // Results are ignored, since many calls are refused depending on the position, and a refusal
    // must leave a consistent document too.
    switch (Pick(13)) {
      case 0:
        xml.AddElem(name.c_str(), text.c_str());
        break;
      case 1:
        xml.AddChildElem(name.c_str(), text.c_str());
        break;
      case 2:
        xml.InsertChildElem(name.c_str(), text.c_str());
        break;
      case 3:
        xml.AddChildSubDoc(("<?xml?>" + Fragment()).c_str());
        break;
      case 4:
        xml.InsertChildSubDoc(Fragment().c_str());
        break;
      case 5:
        xml.AddAttrib(name.c_str(), text.c_str());
        break;
      case 6:
        xml.AddChildAttrib(name.c_str(), text.c_str());
        break;
      case 7:
        xml.SetAttrib(name.c_str(), text.c_str());
        break;
      case 8:
        xml.SetChildAttrib(name.c_str(), text.c_str());
        break;
      case 9:
        xml.SetData(text.c_str(), Pick(2));
        break;
      case 10:
        xml.SetChildData(text.c_str(), Pick(2));
        break;
      case 11:
        // Just one in four of these picks removes the current element, about one edit in 52, so
        // that the documents do not shrink away.
        Pick(4) == 0 && xml.RemoveElem();
        break;
      default:
        xml.RemoveChildElem();
    }
  }

  int Pick(int count) { return std::uniform_int_distribution(0, count - 1)(m_random); }

  std::string Text() {
    std::string text;
    // Up to five characters, enough for ]]> to turn up, which SetData() cannot put into a section.
    for (int length = Pick(6); length > 0; --length) text += "<>&'\"]x /="[Pick(10)];
    return text;
  }

 private:
  void Move(CMarkupSTL& xml) {
    for (int steps = Pick(8); steps > 0; --steps) {
      switch (Pick(5)) {
        case 0:
          xml.FindElem();
          break;
        case 1:
          xml.IntoElem();
          break;
        case 2:
          xml.OutOfElem();
          break;
        case 3:
          xml.SavePos("place");
          break;
        default:
          xml.FindChildElem();
      }
    }
    if (Pick(8) == 0) xml.RestorePos("place");
    if (Pick(8) == 0) xml.ResetChildPos();
  }

  std::string Fragment() {
    const char* kFragments[] = {
        "<a/>",      "<b>text<a x=\"1\"/> tail</b> rest",         "<c",        "<a/> <b>t</b><c/>",
        "<d></d>\n", "<!-- <a> --><b><![CDATA[<b>]]></b><?end?>", "<a><a></a>"};
    // The unfinished "<c" and the unclosed outer a of the last text test the refusal; the others
    // bring comments, sections and loose text.
    return kFragments[Pick(std::size(kFragments))];
  }

  std::mt19937 m_random;
};

TEST(MarkupSTL, EditedDocumentsEqualAFreshParseOfTheirText) {
  RandomEditor editor(1);
  for (int document = 0; document < 40; ++document) {
    CMarkupSTL xml("<?xml?>\n<a>text<!-- <b> --><b k=\"1\">t</b> <c><d/></c></a>\n");
    for (int edit = 0; edit < 250; ++edit) {
      editor.Edit(xml);
      const std::string text = xml.GetDoc();
      CMarkupSTL fresh(text.c_str());
      // Describe() takes copies, so the editing goes on from the same position. Comparing after
      // each edit shows the one that broke the offsets or links, rather than a later effect.
      ASSERT_EQ(Describe(xml), Describe(fresh)) << text << "\n" << fresh.GetError();
    }
  }
}

TEST(MarkupSTL, SurvivesArbitraryBytes) {
  RandomEditor editor(2);
  constexpr std::string_view kPieces[] = {
      "<", ">", "/", "</", "/>",  "<!--", "-->",     "<![CDATA[", "]]>", "<?", "?>", "\"",   "=",
      "'", " ", "a", "b",  "<a>", "</a>", "<a b=\"", "&lt;",      "&",   "\\", "[",  "\xff", "\n"};
  // Counts the texts that parse, because a test in which nearly all were refused would hardly
  // touch the editing.
  int parsed = 0;
  for (int document = 0; document < 40000; ++document) {
    std::string text = editor.Pick(2) == 0 ? "<a>" : "";
    for (int count = editor.Pick(16); count > 0; --count) {
      text += kPieces[editor.Pick(std::size(kPieces))];
    }
    if (editor.Pick(2) == 0) text += "</a>";
    CMarkupSTL xml(text.c_str());
    parsed += xml.IsWellFormed();
    Describe(xml);
    // Malformed documents are edited as well; what matters here is that nothing crashes or hangs,
    // since the results are not compared.
    for (int edit = 0; edit < 5; ++edit) {
      editor.Edit(xml);
      Describe(xml);
      xml.AddChildSubDoc(text.c_str());
    }
  }
  EXPECT_GT(parsed, 1000);
}

}  // namespace
}  // namespace ZELM::QTX
