/** Reads a value that is stored as JSON; undefined when it is missing or cannot be read. */
export function readStored<Value>(key: string, area: 'localStorage' | 'sessionStorage' = 'localStorage'): Value | undefined {
  return parseStored(readStoredText(key, area));
}

export function parseStored<Value>(text: string): Value | undefined {
  try {
    return JSON.parse(text) ?? undefined;
  } catch {
    return undefined;
  }
}

/** Reads a stored text; empty when nothing is stored. */
export function readStoredText(key: string, area: 'localStorage' | 'sessionStorage' = 'localStorage'): string {
  try {
    return window[area].getItem(key) ?? '';
  } catch {
    return '';
  }
}

export function storedKeys(): string[] {
  try {
    return Object.keys(localStorage);
  } catch {
    return [];
  }
}

/** Takes out the text that an earlier page of this window has stored for this one. */
export function takeStoredText(key: string): string {
  try {
    const text = sessionStorage.getItem(key) ?? '';
    sessionStorage.removeItem(key);
    return text;
  } catch {
    return '';
  }
}

export function removeStored(key: string): void {
  try {
    localStorage.removeItem(key);
  } catch {
    // Nothing is kept in a storage that is shut.
  }
}

/** Words that somebody has not sent yet; nothing stays of an empty text. */
export function keepWords(key: string, words: string): void {
  if (words) writeStored(key, words);
  else removeStored(key);
}

/** Stores a value that the application can do without: a storage that is full or blocked is no failure. */
export function writeStored(key: string, value: unknown, area: 'localStorage' | 'sessionStorage' = 'localStorage'): void {
  writeStoredText(key, JSON.stringify(value), area);
}

export function writeStoredText(key: string, text: string, area: 'localStorage' | 'sessionStorage' = 'localStorage'): void {
  try {
    window[area].setItem(key, text);
  } catch {
    // The next page begins without it.
  }
}
