/*
 * Builds library pieces for QR codes, tables and maps. A piece holds a callback that gets a length
 * `s`, and sizes are shares of it, so one definition serves pages of different sizes. Tables also
 * leave the JSON of their cells in a set while this module loads, and `isSampleTable` later
 * compares a table's cells with that set.
 */
import { centreAligned, type ElementDraft, type FieldsOfElement, INFO, iconDraft, type LibraryPiece, localItem, T } from './builders.ts';

/** What a code says until its user writes there where it leads. */
const someLink = 'https://example.com';

/**
 * The one side is used as width and height, so a code stays square.
 */
const code = (x: number, y: number, side: number, data = someLink): ElementDraft => ({ type: 'qr', data, x, y, w: side, h: side });

export const codePieces: readonly LibraryPiece[] = [
  localItem('qr', 'QR code', (s) => [code(0, 0, 0.24 * s)]),
  localItem('qr-scan', 'QR code with words', (s) => {
    // The words start 6% of the side below the code: with `s` = 1000 the side is 240 and they
    // begin at y = 254.4, centred over the same 240.
    const side = 0.24 * s;
    return [code(0, 0, side), T('Scan me', 0, 1.06 * side, side, 0.03 * s, 700, '', centreAligned)];
  }),
  localItem('qr-answer', 'QR code of an invitation', (s) => {
    const side = 0.18 * s;
    // The words stand beside the code, 15% of its side away: with `s` = 1000 the side is 180, so
    // they begin at x = 207 and may be 400 wide.
    const [x, w] = [1.15 * side, 0.4 * s];
    return [
      code(0, 0, side),
      T('Will you come?', x, 0.2 * side, w, 0.036 * s, 700, ''),
      T('Scan the code to answer', x, 0.54 * side, w, 0.024 * s, 400, ''),
    ];
  }),
  localItem('qr-wifi', 'QR code for Wi-Fi', (s) => {
    const side = 0.24 * s;
    const sign = 0.036 * s;
    return [
      code(0, 0, side, 'WIFI:T:WPA;S:Guests;P:password;;'),
      iconDraft('wifi', 0, 1.06 * side, sign, INFO.accents[0]),
      T('Wi-Fi for guests', 1.3 * sign, 1.06 * side + 0.1 * sign, side, 0.024 * s, 600, ''),
    ];
  }),
];

type Rows = readonly (readonly string[])[];

/**
 * Has to stand above `tablePieces`, whose `tableItem` calls fill it as the module loads. Holding
 * JSON makes the comparison one of content, so a copy of the rows matches too, while one changed
 * cell does not.
 */
const samples = new Set<string>();

/** Whether these are the cells that a table of the library begins with. */
export const isSampleTable = (rows: Rows): boolean => samples.has(JSON.stringify(rows));

/** A table whose first column is `first` times as wide as each other one. */
const tableItem = (key: string, label: string, rows: Rows, first: number, more: FieldsOfElement<'table'> = {}): LibraryPiece => {
  // Runs when the piece is defined, not when it is placed, so a sample is known before anyone has
  // used it.
  samples.add(JSON.stringify(rows));
  return localItem(key, label, (s) => {
    // The text size also sets the height of the table: with `s` = 1000 it is 24, and four rows
    // come to 4 * 24 * 2.2 = 211.2, rounded to 211. On very small pages the size stops at 4.
    const size = Math.max(4, Math.round(0.024 * s));
    const widths = (rows[0] ?? []).map((_, column) => (column === 0 ? first : 1));
    const box = { x: 0, y: 0, w: Math.round(0.62 * s), h: Math.round(rows.length * size * 2.2) };
    const look = { stroke: INFO.soft, sw: Math.max(1, Math.round(0.0015 * s)), size };
    // The cells are copied so that a placed table never shares its arrays with the definition.
    // `more` comes last and so wins over the values before it.
    return [{ type: 'table', rows: rows.map((cells) => [...cells]), widths, ...box, ...look, ...more }];
  });
};

export const tablePieces: readonly LibraryPiece[] = [
  tableItem(
    'table',
    'Table',
    [
      ['Name', 'Team', 'Since'],
      ['Ada', 'Design', '2021'],
      ['Tom', 'Sales', '2023'],
      ['Kim', 'Support', '2024'],
    ],
    1,
  ),
  tableItem(
    'table-prices',
    'Price list',
    [
      ['Coffee', '$3.20'],
      ['Cappuccino', '$3.80'],
      ['Hot chocolate', '$4.00'],
      ['Slice of cake', '$4.50'],
    ],
    3,
    { header: false },
  ),
  tableItem(
    'table-times',
    'Timetable',
    [
      ['', 'Mon', 'Wed', 'Fri'],
      ['Yoga', '8 am', '6 pm', '8 am'],
      ['Dance', '5 pm', '5 pm', '7 pm'],
      ['Boxing', '7 pm', '8 pm', '6 pm'],
    ],
    1.4,
    { align: 'center', headFill: INFO.ink, headColor: '#ffffff' },
  ),
  tableItem(
    'table-plans',
    'Table of plans',
    [
      ['', 'Basic', 'Pro'],
      ['Boards', '3', 'Unlimited'],
      ['Members', '1', '20'],
      ['Price a month', 'Free', '$12'],
    ],
    1.4,
    { stripe: '#f8fafc', headFill: INFO.accents[0], headColor: '#ffffff' },
  ),
];

/** `w` and `h` are shares of the page in the proportions of what it shows. */
const mapItem = (key: string, label: string, w: number, h: number, more: FieldsOfElement<'map'> = {}): LibraryPiece =>
  localItem(key, label, (s) => [{ type: 'map', x: 0, y: 0, w: Math.round(w * s), h: Math.round(h * s), ...more }]);

/**
 * Width and height belong to the countries in `focus`, so change them together. With `s` = 1000
 * the world is 800 by 310.
 */
export const mapPieces: readonly LibraryPiece[] = [
  mapItem('map-world', 'World', 0.8, 0.31),
  mapItem('map-dots', 'World of dots', 0.8, 0.31, { style: 'dots' }),
  mapItem('map-values', 'World with values', 0.8, 0.31, {
    regions: Object.entries({ US: 48, BR: 31, DE: 40, IN: 62, ZA: 18, AU: 25 }).map(([id, value]) => ({ id, value })),
  }),
  mapItem('map-europe', 'Europe', 0.5, 0.4, { focus: ['PT', 'IE', 'NO', 'FI', 'UA', 'GR'] }),
  mapItem('map-africa', 'Africa', 0.42, 0.44, { focus: ['SN', 'TN', 'SO', 'ZA'] }),
  mapItem('map-asia', 'Asia', 0.56, 0.36, { focus: ['TR', 'KZ', 'MN', 'JP', 'ID'] }),
  mapItem('map-north-america', 'North America', 0.56, 0.36, { focus: ['CA', 'US', 'MX', 'PA'] }),
  mapItem('map-south-america', 'South America', 0.32, 0.42, { focus: ['CO', 'BR', 'CL', 'AR'] }),
];
