import { OPENINGS } from '#contract/powerups/floor-plan/library.ts';
import { drawnStamp, rect, strokedPath } from './pieces.ts';

/** The thickness of a wall. */
const thick = 20;

/** A wall ends on both sides of it. */
const posts = (width: number, top: number) => rect(0, top, 3, thick, 'body') + rect(width - 3, top, 3, thick, 'body');

const leaf = 4;

/** A door that opens away from the wall, which lies along the upper edge. */
const door = (width: number, height: number) =>
  rect(0, 0, leaf, height, 'body') + strokedPath(`M0 ${height}A${width} ${height} 0 0 0 ${width} 0`, 'soft') + posts(width, -thick / 2);

function doubleDoor(width: number, height: number): string {
  const [middle, arcs] = [width / 2, `A${width / 2} ${height} 0 0`];
  const leaves = rect(0, 0, leaf, height, 'body') + rect(width - leaf, 0, leaf, height, 'body');
  return `${leaves}${strokedPath(`M0 ${height}${arcs} 0 ${middle} 0${arcs} 0 ${width} ${height}`, 'soft')}${posts(width, -thick / 2)}`;
}

function slidingDoor(width: number): string {
  const pane = width / 2 + 4;
  return rect(3, 5, pane - 3, 4, 'glass') + rect(width - pane, 11, pane - 3, 4, 'glass') + posts(width, 0);
}

/** Each pane is about as wide as a person. */
function window(width: number, height: number): string {
  const panes = Math.max(1, Math.round(width / 110));
  const bars = Array.from({ length: panes - 1 }, (_, index) => rect(((index + 1) * width) / panes - 1.5, 4, 3, height - 8, 'body'));
  return `${rect(0, 0, width, height, 'body')}${rect(3, height / 2 - 3, width - 6, 6, 'glass')}${bars.join('')}`;
}

const looks: Readonly<Record<string, (width: number, height: number) => string>> = {
  'door-single': door,
  'door-double': doubleDoor,
  'door-sliding': slidingDoor,
};

export const openings = OPENINGS.map((stamp) => drawnStamp(stamp, looks[stamp.key] ?? window));
