/*
 * Builds the infographics of the library: number cards, steps, bands, circles and text blocks. The
 * callbacks work in shares of the length `s` and return elements in the order of painting, grounds
 * first and words last. Words inside a shape are mostly made with y = 0 and then set by `on`,
 * which takes the top and height of the shape. Where one text follows another, `heightOf` measures
 * the first, so that one has to be built before the next can be placed.
 */
import {
  accent,
  anchoredItem,
  centreAligned,
  discDraft,
  type ElementDraft,
  heightOf,
  INFO,
  iconDraft,
  type LibraryPiece,
  localItem,
  on,
  shapeDraft,
  T,
  tile,
  vline,
} from './builders.ts';

const { ink, muted, soft } = INFO;
const caps = { upper: true, ls: 0.06 } as const;

const timeline = localItem('info-timeline', 'Timeline', (s) => {
  const [d, pitch] = [0.032 * s, 0.12 * s];
  const rows = [
    ['2024', 'Two friends and one idea'],
    ['2025', 'The first hundred customers'],
    ['2026', 'A team of twelve'],
  ].flatMap(([year = '', milestone = ''], index) => [
    discDraft(0, index * pitch, d, accent(index), { stroke: '#ffffff', sw: Math.max(2, 0.18 * d) }),
    T(year, 1.9 * d, index * pitch - 0.006 * s, 0.3 * s, 0.03 * s, 800, ink, { lh: 1.1 }),
    T(milestone, 1.9 * d, index * pitch + 0.03 * s, 0.4 * s, 0.024 * s, 400, muted, { lh: 1.35 }),
  ]);
  // The line runs from the middle of the first disc to that of the third, with `s` = 1000 from y =
  // 16 to 16 + 2 * 120 = 256. The 2 is the number of rows less one and has to change with them. It
  // comes first so that the discs cover it.
  return [vline(d / 2, d / 2, d / 2 + 2 * pitch, Math.max(2, 0.004 * s), soft), ...rows];
});

const iconStat = localItem('info-icon-stat', 'Icon with number', (s) => {
  const d = 0.12 * s;
  // The icon takes half the disc and starts a quarter in, which centres it: 30 + 60 + 30 in a disc
  // of 120.
  return [
    discDraft(0, 0, d, '#e8f1fc'),
    iconDraft('users', 0.25 * d, 0.25 * d, 0.5 * d, accent(0)),
    T('12.4K', 1.25 * d, 0.04 * d, 0.3 * s, 0.06 * s, 800, ink, { lh: 1 }),
    T('new members', 1.25 * d, 0.6 * d, 0.3 * s, 0.024 * s, 600, muted, caps),
  ];
});

const kpi = localItem('info-kpi', 'KPI card', (s) => {
  const [w, h, p] = [0.36 * s, 0.21 * s, 0.028 * s];
  const shadow = { x: 0, y: 0.01 * s, blur: 0.03 * s, color: '#0f172a', op: 0.08 };
  const plate = { color: '#dcfce7', pad: 0.008 * s, radius: 0.01 * s };
  // The last line is placed from the bottom of the card, with `s` = 1000 at 210 - 28 - 30 = 152.
  // It stands further in by the padding of its plate, so that the edge of the plate, not the
  // words, lines up with the lines above.
  return [
    tile(0, 0, w, h, '#ffffff', { radius: 0.02 * s, stroke: soft, sw: Math.max(1, 0.002 * s), shadow }),
    T('Monthly revenue', p, p, w - 2 * p, 0.024 * s, 600, muted),
    T('$48.2K', p, p + 0.045 * s, w - 2 * p, 0.064 * s, 800, ink, { lh: 1 }),
    T('▲ 12.5% on last month', p + 0.008 * s, h - p - 0.03 * s, 0.7 * w, 0.02 * s, 700, '#15803d', { bg: plate }),
  ];
});

const statRow = localItem('info-stat-row', 'Number row', (s) => {
  const c = 0.22 * s;
  const columns = [
    ['98%', 'happy'],
    ['24/7', 'support'],
    ['150', 'cities'],
  ];
  // A divider is drawn at the left of a column, and the first gets none: three columns of 220 have
  // dividers at 220 and 440.
  return columns.flatMap(([value = '', caption = ''], index): ElementDraft[] => [
    ...(index > 0 ? [vline(index * c, 0.005 * s, 0.095 * s, Math.max(1, 0.002 * s), soft)] : []),
    T(value, index * c, 0, c, 0.06 * s, 800, accent(0), { ...centreAligned, lh: 1 }),
    T(caption, index * c, 0.07 * s, c, 0.022 * s, 600, muted, { ...centreAligned, ...caps }),
  ]);
});

const process = localItem('info-process', 'Process arrows', (s) => {
  const [w, h] = [0.2 * s, 0.09 * s];
  // `d` stands for the depth of an arrow's point. With `s` = 1000 it is min(80, 45) = 45, and the
  // arrows follow each other at 200 - 45 + 8 = 163, so each point reaches into the notch of the
  // next with a gap of 8.
  const d = Math.min(0.4 * w, 0.5 * h);
  const pitch = w - d + 0.008 * s;
  return ['Plan', 'Build', 'Test', 'Launch'].flatMap((name, index) => {
    const arrow = shapeDraft('chevron', index * pitch, 0, w, h, accent(index));
    // The words leave 0.6 * `d` free at both ends, which keeps them centred: they begin 27 in and
    // are 200 - 54 = 146 wide.
    return [arrow, on(T(name, arrow.x + 0.6 * d, 0, w - 1.2 * d, 0.026 * s, 700, '#ffffff', { ...centreAligned, lh: 1 }), arrow)];
  });
});

const compare = localItem('info-compare', 'Comparison', (s) => {
  const [w, h, gap, p, v] = [0.27 * s, 0.3 * s, 0.05 * s, 0.026 * s, 0.085 * s];
  const card = (name: string, share: string, fill: string, index: number) => {
    const x = index * (w + gap);
    return [
      tile(x, 0, w, h, fill, { radius: 0.02 * s }),
      T(name, x + p, p, w - 2 * p, 0.022 * s, 700, muted, { upper: true, ls: 0.1 }),
      T(share, x + p, 0.32 * h, w - 2 * p, 0.075 * s, 800, accent(index), { lh: 1 }),
      T('arrive on time', x + p, 0.32 * h + 0.09 * s, w - 2 * p, 0.022 * s, 400, muted, { lh: 1.35 }),
    ];
  };
  // The disc is centred on the gap and wider than it: with `s` = 1000 it is 85 across a gap of 50,
  // so it covers 17.5 of each card. It therefore has to come after both cards.
  const middle = discDraft(w + gap / 2 - v / 2, h / 2 - v / 2, v, ink, { stroke: '#ffffff', sw: Math.max(2, 0.006 * s) });
  const versus = on(T('VS', middle.x, 0, v, 0.026 * s, 800, '#ffffff', { ...centreAligned, lh: 1 }), middle);
  return [...card('Before', '62%', '#eef4fd', 0), ...card('After', '94%', '#fff1ee', 1), middle, versus];
});

const pictogram = localItem('info-pictogram', 'Pictogram', (s) => {
  const [c, gap] = [0.05 * s, 0.012 * s];
  // The 7 and the 10 also stand in the sentence below, so change them together.
  const people = Array.from({ length: 10 }, (_, index) => iconDraft('user', index * (c + gap), 0, c, index < 7 ? accent(0) : '#d1d5db'));
  return [...people, T('7 in 10 people come back', 0, c + 0.02 * s, 10 * (c + gap), 0.028 * s, 600, ink)];
});

/** The sides of each band run on into the next one. */
const bandsItem = (key: string, label: string, names: readonly string[], pyramid: boolean): LibraryPiece =>
  localItem(key, label, (s) => {
    const [h, gap] = [0.075 * s, 0.01 * s];
    const d = 0.4 * h;
    // A band loses `d` on each side over its height, and the gap loses its part at the same slope.
    // With `s` = 1000 that makes 2 * (30 + 4) = 68 from band to band: the funnel goes 500, 432,
    // 364, 296 and a pyramid of four 60, 128, 196, 264.
    const step = 2 * (d + (d * gap) / h);
    const widest = pyramid ? 2 * d + step * (names.length - 1) : 0.5 * s;
    return names.flatMap((name, index): ElementDraft[] => {
      const w = pyramid ? 2 * d + step * index : widest - step * index;
      const isApex = pyramid && index === 0;
      // The trapezoid is wide at the top, as a funnel needs it, so the lower bands of a pyramid
      // are turned over. The tip is a triangle and stays without words, because 60 - 2 * 30 leaves
      // them no width.
      const turned = pyramid && !isApex && ({ flipY: true } as const);
      const band = shapeDraft(isApex ? 'triangle' : 'trapezoid', (widest - w) / 2, index * (h + gap), w, h, accent(index), turned || {});
      const words = T(name, band.x + d, 0, Math.max(0.05 * s, w - 2 * d), 0.024 * s, 700, '#ffffff', { ...centreAligned, lh: 1 });
      return isApex ? [band] : [band, on(words, band)];
    });
  });

const venn = localItem('info-venn', 'Venn diagram', (s) => {
  const D = 0.3 * s;
  const o = 0.62 * D;
  const circles = ['Design', 'Code'].flatMap((name, index) => {
    const circle = discDraft(index * o, 0, D, accent(index), { op: 0.72 });
    // The names keep clear of the overlap. With `s` = 1000 it runs from 186 to 300, while Design
    // ends at 24 + 150 = 174 and Code begins at 186 + 126 = 312.
    const words = T(name, index * o + (index ? 0.42 : 0.08) * D, 0, 0.5 * D, 0.028 * s, 700, '#ffffff', { ...centreAligned, lh: 1 });
    return [circle, on(words, circle)];
  });
  // Both is centred on the overlap, which is `D` - `o` = 114 wide. It belongs to neither circle,
  // so `on` gets a top and height written out here.
  return [...circles, on(T('Both', o, 0, D - o, 0.02 * s, 700, '#ffffff', { ...centreAligned, ...caps, lh: 1 }), { y: 0, h: D })];
});

const cycle = localItem('info-cycle', 'Cycle', (s) => {
  const [R, d] = [0.16 * s, 0.095 * s];
  const stages = ['Plan', 'Do', 'Check', 'Act'].flatMap((name, index) => {
    const turn = (index * Math.PI) / 2;
    // Starts at the top and goes clockwise, with the cosine taken away because y grows downwards.
    // With `s` = 1000 Plan gets (112.5, -47.5) and Do (272.5, 112.5), so the middle of each disc
    // lies on the ring.
    const [x, y] = [R + R * Math.sin(turn) - d / 2, R - R * Math.cos(turn) - d / 2];
    const stage = discDraft(x, y, d, accent(index), { stroke: '#ffffff', sw: Math.max(2, 0.005 * s) });
    return [stage, on(T(name, x, 0, d, 0.017 * s, 700, '#ffffff', { ...centreAligned, lh: 1 }), stage)];
  });
  const ring = discDraft(0, 0, 2 * R, 'none', { stroke: '#cbd5e1', sw: Math.max(2, 0.004 * s), dash: 'dashed' });
  return [ring, ...stages, on(T('Keep improving', 0.4 * R, 0, 1.2 * R, 0.024 * s, 700, ink, { ...centreAligned, lh: 1.2 }), ring)];
});

const quote = localItem('info-quote', 'Quote', (s) => {
  const w = 0.5 * s;
  const said = T('“The best part of the week is the hour we plan together.”', 0.03 * s, 0, w, 0.034 * s, 600, ink, {
    font: 'Playfair Display',
    italic: true,
    lh: 1.3,
  });
  // Placed by the measured height of the quote, so longer words push it down. The bar then reaches
  // to the bottom of this line.
  const who = T('Name Surname, Role', 0.03 * s, heightOf(said) + 0.018 * s, w, 0.02 * s, 700, muted, { upper: true, ls: 0.1 });
  return [tile(0, 0, Math.max(3, 0.008 * s), who.y + heightOf(who), accent(0)), said, who];
});

const section = localItem('info-section', 'Section header', (s) => [
  T('01', 0, 0, 0.16 * s, 0.09 * s, 800, accent(0), { lh: 1 }),
  T('Section title', 0.15 * s, 0.008 * s, 0.4 * s, 0.04 * s, 800, ink, { lh: 1.1 }),
  T('One line that sets up this part', 0.15 * s, 0.058 * s, 0.4 * s, 0.022 * s, 400, muted),
]);

const feature = anchoredItem('info-feature', 'Icon with text', (s) => {
  const [d, w] = [Math.round(0.07 * s), Math.round(0.36 * s)];
  const title = T('Feature title', 0, 0, w, Math.round(0.03 * s), 700, '#111827', { lh: 1.15, _dx: 1.35 * d, _cy: 0.28 * d });
  // `_dx` sets the words 1.35 icon widths to the right, and `_cy` is the height of their middle.
  // The body gets its `_cy` below: from the middle of the title half its height, a small gap and
  // half the body's own height.
  const body = T('One line that explains it.', 0, 0, w, Math.round(0.024 * s), 400, '#4b5563', { lh: 1.4, _dx: 1.35 * d });
  return [
    iconDraft('lightbulb', 0, 0, d, '#1c7ce2'),
    title,
    { ...body, _cy: 0.28 * d + heightOf(title) / 2 + 0.006 * s + heightOf(body) / 2 },
  ];
});

export const infographicPieces: readonly LibraryPiece[] = [
  timeline,
  feature,
  iconStat,
  kpi,
  statRow,
  process,
  compare,
  pictogram,
  bandsItem('info-funnel', 'Funnel', ['Visitors', 'Sign-ups', 'Trials', 'Customers'], false),
  bandsItem('info-pyramid', 'Pyramid', ['Vision', 'Goals', 'Projects', 'Daily work'], true),
  venn,
  cycle,
  quote,
  section,
];
