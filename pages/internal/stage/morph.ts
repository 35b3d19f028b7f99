import morphdom from 'morphdom';

/** An element with an id of its own stays itself, wherever it moves among its neighbours. */
const getNodeKey = (node: Node) => (node instanceof Element ? node.getAttribute('data-id') || node.id : undefined);

const isSameNode = (one: Element, other: Element) =>
  one.nodeName === other.nodeName && one.getAttribute('data-id') === other.getAttribute('data-id');

/** Brings a drawn node up to date in place, so that pictures are not loaded again; false when it is another one. */
export function morph(old: Element, fresh: Element): boolean {
  if (!isSameNode(old, fresh)) return false;
  morphdom(old, fresh, { getNodeKey });
  return true;
}

/** Brings all that a drawing contains up to date in place. */
export function morphInto(container: Element, markup: string): void {
  if (!container.firstChild) {
    container.innerHTML = markup;
    return;
  }
  const fresh = container.cloneNode(false) as Element;
  fresh.innerHTML = markup;
  morphdom(container, fresh, { childrenOnly: true, getNodeKey });
}

/** Sets an attribute only if it changes: even the same value would have the browser lay out and paint everything in the drawing. */
export function assignAttribute(drawing: SVGElement, name: string, value: string): void {
  if (drawing.getAttribute(name) !== value) drawing.setAttribute(name, value);
}
