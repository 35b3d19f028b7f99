/*
 * Computes a sequence diagram from left to right and then from top to bottom: head widths and
 * message texts set the middles of the columns, and the heights of the message rows set the length
 * of the lifelines. Each arrow is tied to the ids of two lifelines, at a height given in per cent
 * of that length.
 */
import { htmlEncode } from '#common/utils/escaping.ts';
import type { Diagram, DiagramLink } from '#contract/diagram.ts';
import type { CompactComponent } from '../../model/compact-form.ts';
import { connector } from './connector.ts';
import { measureText } from './measure.ts';

const headHeight = 48;
const rowHeight = 52;
const lineWidth = 10;

/**
 * Draws a sequence diagram: the participants stand in columns, each above a lifeline, and the messages run between these, one below the
 * other.
 */
export function drawSequence({ nodeDataArray: people, linkDataArray: messages }: Diagram): CompactComponent[] {
  const columnOf = (key: string) => people.findIndex((person) => person.key === key);
  /** Whether a message needs room for its text between this column and the one before it. */
  const areBefore = ({ from, to }: DiagramLink, column: number) => {
    const [low, high] = [columnOf(from), columnOf(to)].sort((one, other) => one - other) as [number, number];
    // Only neighbouring columns count: a message that skips a column, or goes to its own sender,
    // widens nothing.
    return high === column && high - low === 1;
  };
  const headWidths = people.map(({ text }) => Math.max(120, measureText(text, 14, 160).width + 32));
  const middles: number[] = [];
  for (const [index] of people.entries()) {
    const [before, width] = [headWidths[index - 1] ?? 0, headWidths[index] ?? 0];
    const previous = middles.at(-1);
    const widest = Math.max(
      0,
      ...messages.filter((message) => areBefore(message, index)).map(({ text }) => measureText(text, 13, 260).width),
    );
    // Between two heads of 120 with a text of 200 the middles lie 260 apart, as 200 + 60 is more
    // than 120 + 40.
    middles.push(previous === undefined ? width / 2 : previous + Math.max((before + width) / 2 + 40, widest + 60));
  }
  // One to oneself needs room for its way back.
  const rows = messages.map(({ from, to }) => (from === to ? 1.8 : 1) * rowHeight);
  // The sum starts at 0.6 of a row, which leaves a tail below the last message.
  const height = rows.reduce((sum, row) => sum + row, 0.6 * rowHeight);
  const startOf = (index: number) => rows.slice(0, index).reduce((sum, row) => sum + row, 0);
  // Two plain messages make a line of 135.2 pixels, so the first, 36.4 down, lies at 26.9%.
  const percentAt = (down: number) => Math.round((1000 * down) / height) / 10;
  const heads = people.map(
    ({ key, text }, index): CompactComponent => ({
      id: key,
      t: 'QZ_Rectangle2',
      x: (middles[index] ?? 0) - (headWidths[index] ?? 0) / 2,
      y: 0,
      w: headWidths[index] ?? 0,
      h: headHeight,
      text: htmlEncode(text),
      fontSize: 14,
      fw: 'bold',
      fc: ['#E6F0FB'],
      bc: ['#8FA9C4'],
      br: [6],
      g: String(index + 1),
    }),
  );
  const lines = people.map(
    ({ key }, index): CompactComponent => ({
      id: `line ${key}`,
      t: 'QZ_Rectangle2',
      x: (middles[index] ?? 0) - lineWidth / 2,
      y: headHeight,
      w: lineWidth,
      h: height,
      text: '',
      fc: ['#F3F5F4'],
      bc: ['#C9CFCC'],
      g: String(index + 1),
    }),
  );
  const arrows = messages.map(({ from, to, text, isAnswer }, index) => {
    const [start, end] = [columnOf(from), columnOf(to)];
    const percent = percentAt(startOf(index) + 0.7 * rowHeight);
    // The way back ends 1.6 rows down, still within the 1.8 that such a message takes.
    const back = percentAt(startOf(index) + 1.6 * rowHeight);
    const isOwn = start === end;
    // An arrow leaves on the side that faces its target; one to oneself leaves and returns on the
    // right.
    const [out, into] = start < end || isOwn ? ['right', isOwn ? 'right' : 'left'] : ['left', 'right'];
    return connector(
      { id: `line ${from}`, side: `${out}_${percent}%` },
      { id: `line ${to}`, side: `${into}_${isOwn ? back : percent}%` },
      { text, percent: 50, ...(isAnswer && { arrowStyle: 'dashed' }) },
    );
  });
  return [...heads, ...lines, ...arrows];
}
