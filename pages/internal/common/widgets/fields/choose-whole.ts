/** The `focus` listener of a plain field for a number: a click chooses all of it, and typing replaces it, as in every field of a panel. */
export function choosesWhole({ currentTarget }: Event): void {
  const field = currentTarget as HTMLInputElement;
  const end = new AbortController();
  field.addEventListener('blur', () => end.abort(), { once: true });
  followClick(field, end.signal);
}

/** Selects the whole text of a field by the click that gives it the focus. A second click sets the caret. */
export function followClick(field: HTMLInputElement | HTMLTextAreaElement, signal: AbortSignal): void {
  const chosen = () => getSelection()?.toString() ?? '';
  // All of it may still be chosen from the last time; the browser would set the caret there after this click.
  const keepChosen = (event: Event) => chosen().length === field.value.length && event.preventDefault();
  // A drag over a part of the text means only that part.
  const chooseAll = () => chosen() || field.select();
  field.addEventListener('mouseup', keepChosen, { signal, once: true });
  field.addEventListener('click', chooseAll, { signal, once: true });
}
