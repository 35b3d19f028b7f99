type Matrix = [a: number, b: number, c: number, d: number, e: number, f: number];

/** What the `transform` of a node does, also while it is in no document. */
export function matrixOf(node: Element): Matrix {
  const steps = node instanceof SVGGraphicsElement ? node.transform.baseVal : [];
  let whole = new DOMMatrix();
  for (const { matrix } of steps) whole = whole.multiply(matrix);
  const { a, b, c, d, e, f } = whole;
  return [a, b, c, d, e, f];
}

/** The outline of a node, without its transform. */
export function outlineOfNode(node: Element): Path2D {
  const value = (name: string) => Number.parseFloat(node.getAttribute(name) ?? '0');
  const path = new Path2D(node.getAttribute('d') ?? '');
  if (node.localName === 'rect') path.roundRect(value('x'), value('y'), value('width'), value('height'), value('rx'));
  if (node.localName === 'circle') path.arc(value('cx'), value('cy'), value('r'), 0, 2 * Math.PI);
  return path;
}
