#pragma once
// The examples of content in docs/, which are checked and drawn like the game's own.
#include <string>
#include <vector>

struct ContentFile {
  std::string Name, Text;
};
std::vector<ContentFile> ReadPageExamples();

// For tools that show panels: what these may name of the world, and the examples.
void LoadContentBesidePanels();
