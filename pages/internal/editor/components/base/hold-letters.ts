/** What is typed while a text is being opened waits for it, and stands there then. */
export async function holdLetters({ key }: KeyboardEvent, opening: Promise<unknown>): Promise<void> {
  const loading = new AbortController();
  let typed = key;
  const take = (event: KeyboardEvent) => {
    if (event.key.length > 1 || event.ctrlKey || event.metaKey) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    typed += event.key;
  };
  addEventListener('keydown', take, { signal: loading.signal, capture: true });
  try {
    await opening;
  } finally {
    loading.abort();
  }
  document.execCommand('insertText', false, typed);
}
