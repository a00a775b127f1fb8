#pragma once
// The first example that a page of docs/ gives of a language, so that what readers copy is tried.
#include <algorithm>
#include <fstream>
#include <iterator>
#include <stdexcept>
#include <string>

inline std::string PageExample(const std::string& page, const std::string& language = "json") {
  std::ifstream stream(page);
  std::string text(std::istreambuf_iterator<char>(stream), {});
  const std::string begin = "```" + language + "\n", end = "\n```";
  const size_t from = text.find(begin), to = text.find(end, from);
  if (from == text.npos || to == text.npos) throw std::runtime_error(page + " has no example of " + language);
  const std::string example = text.substr(from + begin.size(), to - from - begin.size());
  if (language != "json") return example;
  // Its lines keep their numbers, so that a fault names the place in the page.
  const std::string above(size_t(std::count(text.begin(), text.begin() + ptrdiff_t(from + begin.size()), '\n')), '\n');
  return above + (example.starts_with('{') ? example : "{" + example + "}");
}
