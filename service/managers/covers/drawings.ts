/** The colours from the ground to the strongest. */
type Palette = readonly [ground: string, light: string, middle: string, deep: string];

const palettes = {
  moss: ['#dcefe0', '#b2dfbd', '#6bb68b', '#1f7a55'],
  sky: ['#dcecf9', '#b3d8f5', '#6aaae0', '#2a69ad'],
  clay: ['#fde9d9', '#fbc9a0', '#ee9662', '#b5522a'],
  iris: ['#ebe5fa', '#d3c6f3', '#a48be0', '#6743b3'],
  straw: ['#fdf5d3', '#fae795', '#edc554', '#b3821a'],
  rose: ['#fde5ea', '#fac2cf', '#ec89a3', '#b23d62'],
  night: ['#17232b', '#223844', '#33606b', '#6fc2b0'],
  stone: ['#eceeed', '#dde1df', '#c9cfcc', '#aab2ae'],
} as const satisfies Record<string, Palette>;

/**
 * The counts in the patterns are matched to this size: 16 tiles of 125 and 40 dots of 50 both make
 * 2000, while 8 rows of tiles reach 1000 and 18 rows of dots 900. A larger cover needs larger
 * counts, or its edge shows bare ground.
 */
const [width, height] = [2000, 898];

const times = (count: number, draw: (index: number) => string) => Array.from({ length: count }, (_, index) => draw(index)).join('');

/** The same uneven number below `limit` for the same place. */
const scatter = (place: number, limit: number) => Math.floor((Math.abs(Math.sin(place * 12.9898) * 43758.5453) % 1) * limit);

/** A window shows any strip of a cover, so each pattern fills all of it. */
const patterns = {
  waves: (colours: Palette) =>
    times(12, (row) => {
      // Each row is filled from its line down to the bottom, so the rows must be drawn from the
      // top, each leaving a band of about 84 of the one before. Row 11 begins furthest left, at
      // -1070, and its seven arcs of 500 still end at 2430, beyond the right edge.
      const top = row * 84 - 60;
      const swing = 70 + scatter(row + 1, 70);
      return `<path d="M${-300 - row * 70} ${top}q250 ${-swing} 500 0${'t500 0'.repeat(6)}V${height}H-1200z" fill="${colours[[0, 1, 2, 3, 2, 1][row % 6] as number]}"/>`;
    }),
  // The largest circle comes first, or it would hide the others. Its radius of 1664 reaches past
  // the furthest corner, some 1588 away from the centre. The colours alternate in pairs that grow
  // stronger inwards: ground and light up to ring 15, light and middle up to 21, then middle and
  // deep.
  rings: (colours: Palette) =>
    times(
      26,
      (ring) =>
        `<circle cx="1500" cy="520" r="${(26 - ring) * 64}" fill="${colours[ring > 21 ? 2 + (ring % 2) : ring > 15 ? 1 + (ring % 2) : ring % 2]}"/>`,
    ),
  tiles: (colours: Palette) =>
    times(16 * 8, (tile) => {
      // Tile 18 lies in column 2 of row 1, at 250 and 125, and is turned about its own centre by
      // quarters. Turn, shape and colour add different numbers to the tile, so that they do not
      // follow one another.
      const place = `translate(${(tile % 16) * 125} ${Math.floor(tile / 16) * 125}) rotate(${scatter(tile + 3, 4) * 90} 62.5 62.5)`;
      const shape = ['M0 0h125A125 125 0 0 1 0 125z', 'M0 0h125L0 125z', 'M0 0h125A62.5 62.5 0 0 1 0 0z'][scatter(tile + 200, 3)];
      return `<path transform="${place}" d="${shape}" fill="${colours[[1, 1, 1, 2, 2, 3][scatter(tile + 400, 6)] as number]}"/>`;
    }),
  dots: (colours: Palette) =>
    times(40 * 18, (dot) => {
      const [column, row] = [dot % 40, Math.floor(dot / 40)];
      // Runs from 0 to 1 in slanting waves. The radius is then 4 to 20, so dots 50 apart do not
      // touch. The colour is light below about 0.47, deep from about 0.93, and never beyond the
      // palette, since 2.15 rounds down to 2.
      const swell = (Math.sin(column / 4 + row / 3) + 1) / 2;
      return `<circle cx="${column * 50 + 25}" cy="${row * 50 + 25}" r="${4 + swell * 16}" fill="${colours[1 + Math.floor(swell * 2.15)]}"/>`;
    }),
  glow: ([, light, middle, deep]: Palette) =>
    `<linearGradient id="glow" x2="1" y2=".6"><stop stop-color="${light}"/><stop offset=".6" stop-color="${middle}"/><stop offset="1" stop-color="${deep}"/></linearGradient>
     <rect width="${width}" height="${height}" fill="url(#glow)"/>`,
};

const covers: Record<string, [keyof typeof patterns, keyof typeof palettes]> = {
  qzcoverart1: ['waves', 'moss'],
  qzcoverart2: ['rings', 'sky'],
  qzcoverart3: ['tiles', 'clay'],
  qzcoverart4: ['dots', 'iris'],
  qzcoverart5: ['rings', 'straw'],
  qzcoverart6: ['waves', 'rose'],
  qzcoverart7: ['tiles', 'night'],
  qzcoverart8: ['dots', 'moss'],
  qzcoverart9: ['waves', 'sky'],
  qzcoverart10: ['rings', 'clay'],
  qzcoverart11: ['tiles', 'iris'],
  qzcoverart12: ['dots', 'night'],
  qzcoverart_gr1: ['glow', 'moss'],
  qzcoverart_gr2: ['glow', 'sky'],
  qzcoverart_gr3: ['glow', 'clay'],
  qzcoverart_gr4: ['glow', 'iris'],
  qzdefaultcoverdefault: ['tiles', 'stone'],
  qzdefaultcovertrash: ['dots', 'stone'],
};

/** The built-in covers as SVG texts, by their ids. The pages offer those of `images/data/atelion.json`. */
export const drawings = {
  // Asks for own keys only, so that an inherited name such as `constructor` is no cover.
  has: (id: string): boolean => Object.hasOwn(covers, id),
  get(id: string): string {
    // An id that is not in the table gets the stone glow instead of an error.
    const [pattern, palette] = covers[id] ?? ['glow', 'stone'];
    const colours = palettes[palette];
    return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="100%" height="100%" fill="${colours[0]}"/>${patterns[pattern](colours)}</svg>`;
  },
};
