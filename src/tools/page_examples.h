#pragma once
// The examples of content in docs/, which are checked and drawn like the game's own.
#include <string>
#include <vector>

struct ContentFile {
  std::string Name, Text;
};
std::vector<ContentFile> ReadPageExamples();

// For tools that show panels: the objects of the world that panels may name, and the examples.
void LoadContentBesidePanels();
