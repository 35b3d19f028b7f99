/*
 * Draws five diagrams out of boxes, discs, lines and words, all sized as shares of the length `s`
 * that the callback gets. The order of the returned elements is the order of painting, so lines
 * come before the boxes that hide their ends and words after what they stand on. In the mind map
 * and the organisation chart the links name the boxes by id, so these ids are made first and
 * handed to both.
 */
import { guid } from '#contract/powerups/design.ts';
import {
  accent,
  centreAligned,
  discDraft,
  type ElementDraft,
  type LibraryPiece,
  link,
  localItem,
  pill,
  rule,
  T,
  tile,
  vline,
} from './builders.ts';

const mindMap = localItem('info-mindmap', 'Mind map', (s) => {
  // The ids are made inside the callback, so two mind maps never get the same ones and their links
  // cannot be mixed up.
  const [W, H, c] = [0.7 * s, 0.42 * s, guid()];
  // Positions are shares of `W` and `H`, but the size of a box is a share of `s`. With `s` = 1000
  // Budget begins at x = 0.73 * 700 = 511, and Goals at y = -0.06 * 420 = -25.2, as a piece may
  // reach above its own origin.
  const branches = (
    [
      ['Audience', 0.02, 0.06],
      ['Channels', 0.02, 0.72],
      ['Budget', 0.73, 0.06],
      ['Timeline', 0.73, 0.72],
      ['Goals', 0.375, -0.06],
    ] as const
  ).map(([name, x, y], index) => ({ id: guid(), name, color: accent(index + 1), box: [x * W, y * H, 0.16 * s, 0.07 * s] as const }));
  const sw = Math.max(2, 0.003 * s);
  // The links go first to lie beneath the boxes. Adding `22` to a colour gives it an opacity of
  // about 13%, which works only while `accent` returns six hex digits.
  return [
    ...branches.map(({ id, color }) => link(c, id, s, color)),
    ...pill(c, [W / 2 - 0.1 * s, H / 2 - 0.045 * s, 0.2 * s, 0.09 * s], ['#1c7ce2', '#ffffff'], 'Launch plan', s),
    // The boxes let a little of the page through.
    ...branches.flatMap(({ id, name, color, box }) => pill(id, box, [`${color}22`, '#1f2937'], name, s, { stroke: color, sw })),
  ];
});

const orgChart = localItem('info-orgchart', 'Organisation chart', (s) => {
  const [bw, bh] = [0.17 * s, 0.08 * s];
  // The id goes to the tile alone, so links hold on to the box and not to its words. Name and role
  // begin at 16% and 54% of the height, at 12.8 and 43.2 in a box 80 high.
  const box = (
    id: string,
    [x, y]: readonly [x: number, y: number],
    [name, role]: readonly [name: string, role: string],
    isDark = false,
  ): ElementDraft[] => [
    tile(x, y, bw, bh, isDark ? '#111827' : '#ffffff', { id, radius: 0.012 * s, stroke: '#cbd5e1', sw: Math.max(1, 0.002 * s) }),
    T(name, x, y + 0.16 * bh, bw, 0.021 * s, 700, isDark ? '#ffffff' : '#111827', centreAligned),
    T(role, x, y + 0.54 * bh, bw, 0.017 * s, 400, isDark ? '#cbd5e1' : '#6b7280', centreAligned),
  ];
  const head = guid();
  // With `s` = 1000 the boxes are 170 wide and begin at 0, 204 and 408. The head is put at 1.2 *
  // `bw` = 204, above the second of three, so another number of reports needs another place for
  // it.
  const reports = [
    ['Ben', 'Head of Design'],
    ['Chloe', 'Head of Product'],
    ['Dev', 'Head of Sales'],
  ].map(([name = '', role = ''], index) => ({ id: guid(), name, role, x: index * 1.2 * bw }));
  return [
    ...reports.map(({ id }) => link(head, id, s)),
    ...box(head, [1.2 * bw, 0], ['Alma', 'Founder'], true),
    ...reports.flatMap(({ id, name, role, x }) => box(id, [x, 2 * bh], [name, role])),
  ];
});

const swot = localItem('info-swot', 'SWOT', (s) => {
  const [c, gap] = [0.27 * s, 0.012 * s];
  const [h, p] = [0.72 * c, 0.08 * c];
  return (
    [
      ['Strengths', 'Loyal customers\nA quick team', '#dcfce7', '#15803d'],
      ['Weaknesses', 'Few people\nOne supplier', '#fee2e2', '#b91c1c'],
      ['Opportunities', 'New markets\nA strong partner', '#dbeafe', '#1d4ed8'],
      ['Threats', 'Rising prices\nNew rivals', '#fef3c7', '#a16207'],
    ] as const
  ).flatMap(([name, points, fill, ink], index) => {
    // Fills two columns row by row: with `s` = 1000 the last card, index 3, gets x = 270 + 12 =
    // 282 and y = 194.4 + 12 = 206.4.
    const [x, y] = [(index % 2) * (c + gap), Math.floor(index / 2) * (h + gap)];
    return [
      tile(x, y, c, h, fill, { radius: 0.014 * s }),
      T(name.toUpperCase(), x + p, y + p, c - 2 * p, 0.02 * s, 800, ink, { ls: 0.06 }),
      T(points, x + p, y + 0.22 * c, c - 2 * p, 0.021 * s, 400, '#1f2937', { list: 'bullet', accent: ink, lh: 1.45 }),
    ];
  });
});

const matrix = localItem('info-matrix', 'Priority matrix', (s) => {
  const S = 0.44 * s;
  const axis = { ...centreAligned, ls: 0.12 };
  // The order is top left, top right, bottom left, bottom right. With `S` = 440 Fill-ins, index 2,
  // gets x = 0 and y = 220 + 88 = 308, in a box half the square wide.
  const quarters = (
    [
      ['Quick wins', '#16a34a'],
      ['Big bets', '#1c7ce2'],
      ['Fill-ins', '#94a3b8'],
      ['Money pits', '#e11d48'],
    ] as const
  ).map(([name, color], index) =>
    T(name, ((index % 2) * S) / 2, (Math.floor(index / 2) * S) / 2 + 0.2 * S, S / 2, 0.024 * s, 700, color, centreAligned),
  );
  const sw = Math.max(2, 0.003 * s);
  // The words for the upright axis are laid out flat and then turned. With `s` = 1000 their box
  // runs from x = -250 over 440, so its middle is at -30, just left of the square.
  return [
    tile(0, 0, S, S, '#f8fafc', { radius: 0.01 * s }),
    ...quarters,
    rule(0, S / 2, S, sw, '#cbd5e1'),
    vline(S / 2, 0, S, sw, '#cbd5e1'),
    T('EFFORT →', 0, S + 0.012 * s, S, 0.018 * s, 700, '#64748b', axis),
    T('IMPACT →', -S / 2 - 0.03 * s, S / 2 - 0.01 * s, S, 0.018 * s, 700, '#64748b', { ...axis, rot: 270 }),
  ];
});

const roadmap = localItem('info-roadmap', 'Roadmap', (s) => {
  const [W, y, d] = [0.72 * s, 0.12 * s, 0.04 * s];
  const milestones = ['Research', 'Beta launch', 'Mobile app', 'Go global'].flatMap((name, index) => {
    // The stops lie 0.27 * `W` apart: with `s` = 1000 at 57.6, 252, 446.4 and 640.8. That is 194.4
    // from one to the next, so words 160 wide do not touch even on the same side of the line.
    const x = W * (0.08 + 0.27 * index);
    const isAbove = index % 2 === 0;
    const [left, w] = [x - 0.08 * s, 0.16 * s];
    return [
      discDraft(x - d / 2, y - d / 2, d, accent(index), { stroke: '#ffffff', sw: Math.max(2, 0.15 * d) }),
      T(`Q${index + 1}`, left, y + (isAbove ? -0.1 : 0.035) * s, w, 0.026 * s, 800, accent(index), centreAligned),
      T(name, left, y + (isAbove ? -0.065 : 0.07) * s, w, 0.021 * s, 500, '#374151', centreAligned),
    ];
  });
  // The line comes first so that the discs cover it.
  return [rule(0, y, W, Math.max(3, 0.006 * s), '#e2e8f0', { cap2: 'arrow' }), ...milestones];
});

export const diagramPieces: readonly LibraryPiece[] = [mindMap, orgChart, roadmap, swot, matrix];
