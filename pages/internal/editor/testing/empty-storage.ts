// Test files follow each other in one browser profile: none may find what the last has kept, such as its recent colours.
localStorage.clear();
sessionStorage.clear();
