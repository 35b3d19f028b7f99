/** The items of a pasted list, without their bullets and numbers. */
export const pastedItems = (text: string): string[] =>
  text
    .split(/\s*[\r\n]+\s*/)
    .map((line) => line.trim().replace(/^(?:[-*•–]|\d{1,2}[.)])\s+/, ''))
    .filter(Boolean);

/** The `paste` of a field that adds one item after the other. A list becomes as many, unless something is written there already. */
export function takeList(event: ClipboardEvent, add: (items: readonly string[]) => void): void {
  const field = event.currentTarget as HTMLInputElement | HTMLTextAreaElement;
  const items = pastedItems(event.clipboardData?.getData('text/plain') ?? '');
  if (items.length < 2 || field.value.trim()) return;
  event.preventDefault();
  add(items);
}
