/** Whoever types goes on while there is no field for it. Answers what was typed until then. */
export function keepKeys(): () => string {
  const end = new AbortController();
  let typed = '';
  const keep = (event: KeyboardEvent) => {
    if (event.key.length === 1 && !event.ctrlKey && !event.metaKey) typed += event.key;
    else if (event.key === 'Enter') typed += '\n';
    else if (event.key === 'Backspace') typed = typed.slice(0, -1);
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener('keydown', keep, { capture: true, signal: end.signal });
  return () => {
    end.abort();
    return typed;
  };
}
