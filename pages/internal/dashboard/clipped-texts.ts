/** A text that is cut off shows as a whole in the tooltip of its element. */
export function showClippedTexts(lifetime: AbortSignal): void {
  const ours = new WeakSet<Element>();
  const enter = ({ target, relatedTarget }: PointerEvent) => {
    const text = (target as Element).closest<HTMLElement>('.qz-clip, .qz-card b');
    if (!text || text.contains(relatedTarget as Node) || (text.title && !ours.has(text))) return;
    ours.add(text);
    text.title = text.scrollWidth > text.clientWidth ? ownText(text) : '';
  };
  // Before the tooltip looks for a title.
  addEventListener('pointerover', enter, { capture: true, passive: true, signal: lifetime });
}

/** The text of an element without its quieter second line, which is an element of its own. */
const ownText = ({ childNodes }: Element): string =>
  [...childNodes]
    .filter(({ nodeType }) => nodeType === Node.TEXT_NODE)
    .map(({ textContent }) => textContent)
    .join('')
    .trim();
