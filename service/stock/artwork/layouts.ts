/*
 * Draws small wireframes of web pages and mobile screens from plans written as text. `layouts`
 * turns each plan into a picture; on `draw`, `blocks` finds the rectangles that the letters form
 * and `block` paints each by its letter. Both lists are built while the module loads, which works
 * because the helpers below are function declarations; as constants they would not exist yet.
 */
import { type StockPicture, svg } from './StockPicture.ts';

// A layout is rows of letters, and equal letters that touch in a row or stand below each other form one block.
// p, q: a picture. t, u: lines of text. h: a heading. b: a button. f, g: a field. c: a chart. A point is empty.

export const webLayouts = layouts(160, 120, 5, {
  landing_page: 'hhh.pppp ttt.pppp ttt.pppp bb..pppp ........ tt.uu.tt',
  hero: 'pppppppp pppppppp pppppppp ..hhhh.. .tttttt. ...bb...',
  article: '.hhhh... .pppppp. .pppppp. .tttttt. .tttttt. .tttttt.',
  blog: 'pphhh.uu ppttt.uu qqhhh.uu qqttt.uu pphhh... ppttt.bb',
  gallery: 'ppqqppqq ppqqppqq qqppqqpp qqppqqpp ppqqppqq ppqqppqq',
  cards: 'hh.... ppqqpp ppqqpp ppqqpp ttuutt ttuutt',
  product: 'pppp.hhh pppp.ttt pppp.ttt pppp.fff pppp.bbb qpqp....',
  pricing: '...hh... ffgggfff ffgggfff ffgggfff ttuuuttt ...bb...',
  sign_in: '........ ..hh.... ..ffff.. ..gggg.. ..bbbb.. ........',
  form: '.hhh.... .fffggg. .gggggg. .ffffff. .ffffff. .....bb.',
  dashboard: 'uffggffg uccccccc uccccccc uccccccc utttpppp utttpppp',
  table: 'hh....bb ffffffff ttuuttuu ttuuttuu ttuuttuu ttuuttuu',
  search_results: 'ffffffbb uuhhh... uutttttt uuhhhh.. uutttttt ..hh....',
  profile: 'pppppppp pppppppp qqhhh.bb qqttt... ttttuuuu ttttuuuu',
  checkout: 'hhh..ggg fffffggg gggggqqq ffggfqqq ttt..ttt bb......',
  video: 'ppppppqq ppppppuu ppppppqq ppppppuu hhhh..qq ttttt.uu',
});

/**
 * These plans have four columns and eight rows, so a cell measures 70 / 4 = 17.5 by 136 / 8 = 17.
 */
export const mobileLayouts = layouts(84, 160, 12, {
  feed: 'qhh. pppp pppp tttt qhh. pppp pppp tttt',
  welcome: '.... .pp. .pp. .pp. .hh. tttt .... bbbb',
  sign_in: '.... hh.. ffff gggg bbbb .tt. .... ....',
  list: 'ffff pttt quuu pttt quuu pttt quuu pttt',
  grid: 'hh.. ppqq ppqq ttuu ppqq ppqq ttuu ....',
  detail: 'pppp pppp pppp hhh. tttt tttt .... bbbb',
  profile: '.pp. .pp. .hh. .bb. ppqq ppqq qqpp qqpp',
  chat: 'qhh. fff. .bbb ff.. ..bb fff. .... gggb',
  settings: 'hh.. tttb uuuf tttb uuub tttf uuuf ....',
  statistics: 'hh.. ffgg cccc cccc cccc pttt quuu pttt',
  form: 'hhh. ffff gggg ffgg gggg gggg .... bbbb',
  player: 'pppp pppp pppp pppp .hh. tttt fbbf ....',
});

function layouts(width: number, height: number, radius: number, all: Record<string, string>): StockPicture[] {
  const screen = `<rect x="1" y="1" width="${width - 2}" height="${height - 2}" rx="${radius}" fill="#ffffff" stroke="#1f2925" stroke-width="1.5"/>`;
  // A short bar in the middle of the top edge. It ends at 10, above the blocks, which begin at 18.
  const bar = rect(width / 2 - 12, 7, 24, 3, '#aeb6b2');
  return Object.entries(all).map(([name, plan]) => ({
    name,
    // The 14 and 24 taken off leave room for the frame and the bar: blocks start at 9 from the
    // left, and the last column ends 9 before the right edge.
    draw: () => svg(width, height, screen + bar + blocks(plan.split(' '), width - 14, height - 24).join('')),
  }));
}

function blocks(rows: string[], width: number, height: number): string[] {
  // A run is one letter repeated, with its column. Two letters for the same kind keep neighbours
  // apart: "ppqq" is two pictures, "pppp" one. Points match nothing and stay empty.
  const runs = rows.map((row) => Array.from(row.matchAll(/([a-z])\1*/g), ({ 0: letters, index }) => ({ letters, index })));
  // Runs belong together only with the same start and the same length. Rows outside the plan have
  // no runs, which ends the search at both edges.
  const has = (row: number, letters: string, index: number) => runs[row]?.some((run) => run.letters === letters && run.index === index);
  // The first row decides on the number of columns, so all rows of a plan need the same length.
  const [across, down] = [width / (rows[0]?.length ?? 1), height / rows.length];
  return runs.flatMap((inRow, row) =>
    inRow.map(({ letters, index }) => {
      // The block was already drawn from the row in which it starts.
      if (has(row - 1, letters, index)) return '';
      let count = 1;
      while (has(row + count, letters, index)) count++;
      // In `landing_page`, "pppp" starts in column 4 and fills four rows. With cells of 18.25 by
      // 16 that gives x 82, y 18, width 69 and height 60. The 4 taken off is the gap to the next
      // block.
      return block(letters.charAt(0), 9 + index * across, 18 + row * down, letters.length * across - 4, count * down - 4);
    }),
  );
}

function block(letter: string, x: number, y: number, width: number, height: number): string {
  const times = (count: number, draw: (index: number) => string) =>
    Array.from({ length: Math.floor(count) }, (_, index) => draw(index)).join('');
  if ('pq'.includes(letter)) return rect(x, y, width, height, '#d0eedf');
  if ('fg'.includes(letter)) return rect(x, y, width, height, '#e5e9e7');
  // Every second line is shorter, like the end of a paragraph. A single web row is 12 high and
  // holds two lines.
  if ('tu'.includes(letter)) return times(height / 5.5, (line) => rect(x, y + 2 + line * 5.5, width * (line % 2 ? 0.7 : 1), 2, '#aeb6b2'));
  if (letter === 'h') return rect(x, y + height / 2 - 2.5, width, 5, '#1f2925');
  if (letter === 'b') return rect(x, y + 1, width, height - 2, '#008f68');
  // Every letter not handled above ends here, so a new kind needs its own case before this.
  return times(width / 10, (bar) => {
    // The heights repeat after five bars: 0.35, 0.67, 0.99, 0.51 and 0.83 of the block. They stay
    // below 1, so no bar leaves it, and the chart looks the same each time.
    const size = height * (0.35 + ((bar * 7) % 5) * 0.16);
    return rect(x + bar * 10 + 2, y + height - size, 6, size, '#008f68');
  });
}

function rect(x: number, y: number, width: number, height: number, fill: string): string {
  const sizes = Object.entries({ x, y, width, height }).map(([name, value]) => `${name}="${value.toFixed(1)}"`);
  return `<rect ${sizes.join(' ')} rx="1.5" fill="${fill}"/>`;
}
