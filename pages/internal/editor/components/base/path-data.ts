/** The SVG path of a rectangle with round corners. */
export function roundedRectPath(x: number, y: number, width: number, height: number, radius = 3): string {
  const corner = (dx: number, dy: number) => `a${radius} ${radius} 0 0 1 ${dx * radius} ${dy * radius}`;
  const [across, down] = [width - 2 * radius, height - 2 * radius];
  return `M${x + radius} ${y}h${across}${corner(1, 1)}v${down}${corner(-1, 1)}h${-across}${corner(-1, -1)}v${-down}${corner(1, -1)}z`;
}

/** A circle around that point. */
export const circlePath = (x: number, y: number, radius: number): string =>
  roundedRectPath(x - radius, y - radius, 2 * radius, 2 * radius, radius);

/** A bar that stands for a line of text in a small picture. */
export const line = (x: number, y: number, width: number): string => roundedRectPath(x, y - 1, width, 2, 1);
