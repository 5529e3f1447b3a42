#include <algorithm>
#include <set>

#include "base/codepage.h"
#include "base/format.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/script/api.h"
#include "engine/script/compiler/brackets.h"
#include "engine/script/compiler/generator.h"
#include "engine/script/compiler/own_types.h"
#include "engine/script/compiler/unknown.h"

namespace {

std::string errors;
std::string warnings;

bool ReadSource(const std::string& path, std::string* text) {
  std::vector<u8> bytes;
  if (!FS_ReadAll(path.c_str(), &bytes)) return false;
  text->assign(bytes.begin(), bytes.end());
  return true;
}

u32 AddName(s_SCR_Program* p, const std::string& name) {
  const auto place = static_cast<u32>(p->names.size());
  p->names += name + '\0';
  return place;
}

void CheckLimits(c_Report& report, const s_SCR_Program& p, const s_Token& at) {
  if (p.functions.size() > SCR_MAX_FUNCTIONS) report.Error(at, "too many functions");
  if (p.stack < SCR_MIN_STACK || p.stack > SCR_MAX_STACK || p.stack % 4)
    report.Error(at, FMT_Text("#pragma stack takes %u to %u bytes", SCR_MIN_STACK, SCR_MAX_STACK));
}

void Generate(c_Report& report, c_Parser& parser, c_Listing& listing, s_SCR_Program* p) {
  const s_Callable* entry = parser.Entry();
  if (entry && !entry->arguments.empty()) listing.Exchanged(entry->arguments[0]);
  p->functions.resize(parser.functions.size());
  c_Generator generator(report, *p, listing);
  for (s_Callable* f : parser.functions) {
    if (report.IsFull()) return;
    if (!f->has_body && !report.count) report.Error(f->token, "'" + f->name + "' has no body");
    const auto body = f->has_body ? parser.ReadBody(*f) : nullptr;
    generator.Function(*f, body.get());
    p->functions[f->index].name = AddName(p, f->name);
  }
  if (entry) p->entry = entry->index;
}

void AddSources(const c_Tokens& tokens, s_SCR_Program* p) {
  for (const s_SourceText& source : tokens.sources) {
    const bool own = &source == &tokens.sources[0] || &source == &tokens.sources[1];
    p->sources.push_back(
        {AddName(p, own ? "" : source.name), own ? 0 : SCR_ContentHash(source.text.data(), source.text.size())});
  }
}

// The file beside the script or among those for all scripts that knows a word.
std::string FileWith(const std::string& word, const std::string& script, const char* common) {
  const size_t slash = script.find_last_of("\\/");
  for (const std::string& folder :
       {slash == script.npos ? "" : script.substr(0, slash), std::string(common ? common : "")}) {
    std::vector<s_FS_Entry> entries;
    if (folder.empty() || !FS_List(folder.c_str(), &entries)) continue;
    for (const s_FS_Entry& entry : entries) {
      std::string text;
      if (entry.name.ends_with(".h") && ReadSource(folder + "\\" + entry.name, &text) && SCR_Declares(text, word))
        return entry.name;
    }
  }
  return {};
}

const char* Compile(const std::string& name, const std::string& text, const char* folder, std::vector<u8>* out) {
  c_Report report;
  c_Tokens tokens(report, ReadSource, folder ? folder : "");
  report.sources = &tokens.sources;
  s_SCR_Program program;
  try {
    tokens.Add("<types>", SCR_OWN_TYPES);
    tokens.Add("<records>", SCR_GetApi().records);
    tokens.Add(name, text);
    tokens.names_lost |= SCR_MendBrackets(report, &tokens.list);
    c_Listing listing(program);
    c_Parser parser(report, tokens, program, listing,
                    [&](const std::string& word) { return FileWith(word, name, folder); });
    for (const s_SCR_Row& row : SCR_GetApi().rows) parser.AddNative(row.sig);
    parser.Declarations();
    listing.EndOfGlobals();
    if (tokens.stack) program.stack = tokens.stack;
    Generate(report, parser, listing, &program);
    CheckLimits(report, program, tokens.list.back());
  } catch (const s_CompileError&) {}
  warnings += report.warnings;
  if (report.count) {
    errors = report.errors;
    return errors.c_str();
  }
  AddSources(tokens, &program);
  SCR_WriteProgram(program, out);
  s_SCR_Program check;
  if (const char* wrong = SCR_ReadProgram(out->data(), out->size(), &check)) {
    errors = FMT_Text("%s: the compiled script is refused: %s\n", name, wrong);
    return errors.c_str();
  }
  return nullptr;
}

}  // namespace

bool SCR_ReadDeclarations(const char* text, s_SCR_Program* out) {
  c_Report report;
  c_Tokens tokens(report, ReadSource, "");
  report.sources = &tokens.sources;
  c_Listing listing(*out);
  c_Parser parser(report, tokens, *out, listing, [](const std::string&) { return std::string(); });
  try {
    tokens.Add("<types>", SCR_OWN_TYPES);
    tokens.Add("<declarations>", text);
    parser.Declarations();
  } catch (const s_CompileError&) {}
  listing.EndOfGlobals();
  parser.ListRecords();
  return !report.count;
}

s_SCR_Records SCR_ReadRecords(const char* declarations) {
  s_SCR_Program program;
  SCR_ReadDeclarations(declarations, &program);
  return {std::move(program.types), std::move(program.records)};
}

const char* SCR_CompileText(const char* name, const char* text, std::vector<u8>* out) {
  return Compile(name, text, nullptr, out);
}

const char* SCR_CompileFile(const char* folder, const char* source, std::vector<u8>* out) {
  std::string text;
  if (source && ReadSource(source, &text)) return Compile(source, text, folder, out);
  errors = FMT_Text("%s: file not found\n", source);
  return errors.c_str();
}

std::vector<std::string> SCR_LeaveOutParts(const char* folder, std::vector<std::string> sources) {
  const auto place = [](const std::string& path) {
    std::string clean;
    return FS_Normalize(path.c_str(), FS_READ, &clean) ? TXT_Lower(clean) : path;
  };
  std::set<std::string> included, without_entry;
  for (const std::string& source : sources) {
    std::string text;
    c_Report report;
    c_Tokens tokens(report, ReadSource, folder);
    report.sources = &tokens.sources;
    if (ReadSource(source, &text)) tokens.Add(source, text);
    for (size_t i = 1; i < tokens.sources.size(); i++) included.insert(place(tokens.sources[i].name));
    if (std::ranges::find(tokens.list, "OnEvent", &s_Token::text) == tokens.list.end())
      without_entry.insert(place(source));
  }
  std::erase_if(sources, [&](const std::string& source) {
    return without_entry.contains(place(source)) && included.contains(place(source));
  });
  return sources;
}

const char* SCR_CompileScript(const char* folder, const char* src, const char* dst) {
  std::vector<u8> out;
  if (const char* wrong = SCR_CompileFile(folder, src, &out)) return wrong;
  FILE* file = fopen_safe(dst, "wb");
  const bool written = file && fwrite_safe(out.data(), static_cast<u32>(out.size()), file);
  if (!file || !fclose_safe(file) || !written) {
    errors = FMT_Text("%s: cannot be written\n", dst);
    return errors.c_str();
  }
  return nullptr;
}

const char* SCR_ReturnWarnings() {
  static std::string given;
  given.swap(warnings);
  warnings.clear();
  return given.empty() ? nullptr : given.c_str();
}
