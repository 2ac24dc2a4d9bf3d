// Runs before each file: the pages of all files share what the browser remembers for their origin.
localStorage.clear();
