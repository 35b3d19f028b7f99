/*
 * Builds small interface parts as plain Piece data in one scheme of colours, corners and font, for
 * packs to arrange into groups. A Kit merges a partial look over the default once, and its methods
 * draw on that look without changing it. Simple parts go through piece, box or text; larger ones
 * such as table, sidebar and header describe their parts near the origin and let at, spreadAcross
 * and spreadDown move them. Order in a returned list matters, because a ground has to come before
 * what stands on it. Lists may be nested freely, since listPieces flattens them in order.
 */
import { at, type Piece, type PieceBox, type Pieces, piece, spreadAcross, spreadDown } from './pieces.ts';

type Values = Piece['values'];

export interface KitLook {
  /** The colour of main buttons and of what is chosen; `tint` is its pale form. */
  accent: string;
  tint: string;
  ink: string;
  quiet: string;
  line: string;
  wash: string;
  paper: string;
  radius: number;
  font: string;
}

const plain: KitLook = {
  accent: '#2563EB',
  tint: '#E4ECFD',
  ink: '#1B2230',
  quiet: '#667085',
  line: '#E1E5EB',
  wash: '#F5F6F8',
  paper: '#FFFFFF',
  radius: 8,
  font: 'sourcesanspro',
};

/**
 * Each pair is a strong colour and then its pale ground, the order in which tag takes them. The
 * table method looks a pair up by the word before a cell's colon, so a new key must also enter the
 * pattern there.
 */
export const signals = { good: ['#157F4B', '#E0F5E9'], warn: ['#9A5B00', '#FDF0D5'], bad: ['#C4323A', '#FDE6E7'] } as const;

export const bold = { fontWeight: 'bold' };
export const centredText = { textAlign: 'center' };
export const right = { textAlign: 'right' };

/**
 * Borders and their radii are given as lists of five equal values, unlike the radius in badge,
 * which is a single number.
 */
const sides = <Value>(value: Value) => [value, value, value, value, value];
const filled = (colour: string) => ({ fillColors: [colour, colour] });
const edged = (colour: string, radius: number) => ({ borderColors: sides(colour), borderRadius: sides(radius) });

/** The small parts of screens in one look. Each is described at the box or point that it is given. */
export class Kit {
  readonly look: KitLook;

  constructor(look: Partial<KitLook> = {}) {
    // The spread also copies a key whose value is undefined, which would wipe out the default, so
    // leave a key out to keep its default.
    this.look = { ...plain, ...look };
  }

  /**
   * The edge falls back to the fill of the same call, so the two match unless an edge is given.
   * The extra values are spread last and can replace anything set before them, the font included.
   */
  box(box: PieceBox, fill = this.look.paper, radius = this.look.radius, edge = fill, values: Values = {}): Piece {
    return piece('QZ_Rectangle2', box, { ...filled(fill), ...edged(edge, radius), fontType: this.look.font, ...values });
  }

  /**
   * Cards are 4 rounder than the controls on them: a look with radius 8 gives 12, one with radius
   * 14 gives 18.
   */
  card(box: PieceBox, radius = this.look.radius + 4): Piece {
    return this.box(box, this.look.paper, radius, this.look.line);
  }

  rule(x: number, y: number, width: number, height = 1): Piece {
    return this.box([x, y, width, height], this.look.line, 0, this.look.line, { borderShow: false });
  }

  /** A text, as high as its lines, which "<br>" parts. */
  text(text: string, [x, y, width]: readonly [number, number, number], fontSize = 14, values: Values = {}): Piece {
    // The height depends on fontSize and the "<br>" count alone: 14 on one line gives 18.2, so 19,
    // and 48 on two lines gives 124.8, so 125. Wrapping of a long line is not counted, and a
    // fontSize passed in the extra values would not change the height.
    const height = Math.ceil(fontSize * 1.3 * text.split('<br>').length);
    return piece('QZ_Text', [x, y, width, height], { text, fontSize, fontColor: this.look.ink, fontType: this.look.font, ...values });
  }

  note(text: string, place: readonly [number, number, number], fontSize = 13, values: Values = {}): Piece {
    return this.text(text, place, fontSize, { fontColor: this.look.quiet, ...values });
  }

  icon(name: string, x: number, y: number, fontSize = 20, fontColor = this.look.quiet): Piece {
    return piece('QZ_Icon', [x, y, fontSize, fontSize], { fontClass: `ti ti-${name}`, fontSize, fontColor });
  }

  /** An icon on a patch of colour. */
  badge(name: string, [x, y, width, height]: PieceBox, colour = this.look.accent, fill = this.look.tint, radius = this.look.radius): Piece {
    // The glyph takes about half of the shorter side, so a 32 by 32 patch gets 17. The cap of 120
    // keeps it at 62 on large picture areas such as 480 by 330.
    const glyph = { fontClass: `ti ti-${name}`, fontSize: Math.round(Math.min(width, height, 120) * 0.52), fontColor: colour };
    return piece('QZ_Icon', [x, y, width, height], { ...glyph, ...filled(fill), fillType: 'solid', borderRadius: radius });
  }

  button(text: string, box: PieceBox, style: 'main' | 'plain' | 'soft' | 'danger' = 'main'): Piece {
    const { accent, tint, ink, line, paper, radius, font } = this.look;
    // Each style gives its fill, edge and text colour in that order. Danger takes its red from
    // signals and not from the look, so it stays the same in each kit.
    const [fill, edge, fontColor] = {
      main: [accent, accent, '#FFFFFF'] as const,
      plain: [paper, line, ink] as const,
      soft: [tint, tint, accent] as const,
      danger: [signals.bad[0], signals.bad[0], '#FFFFFF'] as const,
    }[style];
    return piece('QZ_Button2', box, { text, fontColor, fontType: font, textPadding: 6, ...filled(fill), ...edged(edge, radius) });
  }

  input(text: string, box: PieceBox, icon = ''): Piece {
    const { quiet, line, paper, radius, font } = this.look;
    // The && leaves a missing icon as an empty string; otherwise the class would be a prefix
    // without a name.
    const values = { text, icon: icon && `ti ti-${icon}`, fontColor: quiet, fontType: font };
    return piece('QZ_TextInput2', box, { ...values, ...filled(paper), ...edged(line, radius) });
  }

  /** An input under its label, 64 high. */
  field(label: string, text: string, x: number, y: number, width: number): Pieces {
    // The label is 17 high (13 × 1.3, rounded up), so the input at y + 24 leaves a gap of 7 and
    // ends at y + 64. Forms that stack fields count on that total.
    return [this.text(label, [x, y, width], 13, bold), this.input(text, [x, y + 24, width, 40])];
  }

  check(text: string, x: number, y: number, selected = true, width = 200): Piece {
    const { accent, ink, font } = this.look;
    return piece('QZ_CheckBox2', [x, y, width, 24], { text, selected, iconColor: accent, fontColor: ink, fontType: font });
  }

  toggle(x: number, y: number, selected = true): Piece {
    const colour = selected ? this.look.accent : '#C5CBD5';
    return piece('QZ_ToggleButton', [x, y, 44, 24], { selected, ...filled(colour), borderColor: colour });
  }

  progress(percentage: number, box: PieceBox, colour = this.look.accent): Piece {
    return piece('QZ_ProgressBar2', box, { percentage, progressColors: [colour, colour], ...filled(this.look.line) });
  }

  /** A small word on a round patch. */
  tag(text: string, x: number, y: number, [colour, fill]: readonly string[] = [this.look.accent, this.look.tint]): Piece {
    // The width is estimated from the number of characters, 6.5 for each plus 22 of padding: "On
    // track" has 8 and becomes 74 wide. Callers that set tags side by side, and figure, repeat
    // this sum, so change them together.
    return this.box([x, y, text.length * 6.5 + 22, 24], fill, 12, fill, { text, fontSize: 12, fontColor: colour ?? '', ...bold });
  }

  avatar(name: string, x: number, y: number, size = 32): Piece {
    // The colour follows from the name's length, so a name keeps its colour wherever it appears:
    // "Ada Park" has 8 characters, 8 % 5 is 3, and it gets the fourth colour.
    const fill = ['#FBD9C4', '#CFE3FB', '#D4EFD9', '#E6DAFA', '#FBE9B7'][name.length % 5] as string;
    // Each run of word characters shrinks to its first, and the space after it goes too, so "Ada
    // Park" becomes "AP".
    const text = name.replace(/(\w)\w*\s*/g, '$1');
    const words = { text, fontSize: Math.round(size * 0.38), fontColor: plain.ink, fontType: this.look.font, ...bold };
    return piece('QZ_Circle2', [x, y, size, size], { ...words, ...filled(fill), borderShow: false });
  }

  /** `text` is a table with commas: the labels, then a line for each legend. */
  chart(kind: 'QZ_AreaChart' | 'QZ_VerticalBarChart' | 'QZ_HorizontalLineChart' | 'QZ_PieChart2', text: string, box: PieceBox): Piece {
    const colours = [this.look.accent, '#F0A03C', '#3FA884', '#8B6FD1'].map((backgroundColor) => ({ legend: '', backgroundColor }));
    return piece(kind, box, { text, title: '', chartColors: JSON.stringify(colours), fillType: 'none', fontColor: this.look.quiet });
  }

  arrow(box: PieceBox): Piece {
    // The flag makes writePieces add start and end points, so a negative width or height keeps its
    // direction: x 100 with width -60 is written as x 40 and w 60, but starts at 100 and ends at
    // 40.
    return { ...piece('QZ_Arrowa', box, { arrowColor: this.look.quiet }), isLine: true };
  }

  /** A number with its name and its change, 104 high. */
  figure(label: string, value: string, change: string, width: number): Pieces {
    // The tag's left edge is worked out from its own width so that 20 stay free at the right: with
    // "+12%" in 240 it starts at 172, is 48 wide and ends at 220. A change without a leading plus,
    // even "0%", gets the bad colours.
    return [
      this.card([0, 0, width, 104]),
      this.note(label, [20, 18, width - 40]),
      this.text(value, [20, 44, width - 110], 28, bold),
      this.tag(change, width - change.length * 6.5 - 42, 52, change.startsWith('+') ? signals.good : signals.bad),
    ];
  }

  /** Rows of 48 under a head of 40. A cell such as "good:Paid" is a tag, and "@Ada Park" a person. */
  table(columns: Readonly<Record<string, number>>, rows: readonly string[]): Pieces {
    const widths = Object.values(columns);
    // Each column starts after the sum of those before it plus a margin of 20: widths 170, 110 and
    // 80 give 20, 190 and 300, and a table 380 wide. Columns follow the object's key order, in
    // which names that are whole numbers would come first.
    const lefts = widths.map((_, index) => widths.slice(0, index).reduce((sum, width) => sum + width, 20));
    const width = widths.reduce((sum, each) => sum + each, 20);
    const cell = (text: string, index: number) => {
      // The lookbehind splits only at a colon right after a signal word at the start, so
      // "good:Paid" gives "good" and "Paid", while a time such as "08:12" stays whole and is drawn
      // as text.
      const [signal = '', word] = text.split(/(?<=^(?:good|warn|bad)):/);
      const room = (widths[index] as number) - 12;
      if (word) return this.tag(word, 0, 12, signals[signal as keyof typeof signals]);
      if (text.startsWith('@')) return [this.avatar(text.slice(1), 0, 10, 28), this.text(text.slice(1), [38, 15, room - 38])];
      return this.text(text, [0, 15, room]);
    };
    // A row may have fewer cells than there are columns, but not more, as an extra cell would find
    // no width.
    const row = (text: string) => [
      this.rule(0, 0, width),
      text.split('|').map((each, index) => at(lefts[index] ?? 0, 0, cell(each, index))),
    ];
    return [
      this.card([0, 0, width, 40 + rows.length * 48]),
      Object.keys(columns).map((name, index) => this.note(name, [lefts[index] ?? 0, 12, (widths[index] as number) - 12], 12, bold)),
      at(0, 40, spreadDown(48, rows, row)),
    ];
  }

  /** Entries such as "home Overview", 40 apart. */
  menu(entries: readonly string[], width: number, chosen = 0): Pieces {
    const { accent, tint, quiet, ink } = this.look;
    return spreadDown(40, entries, (entry, index) => {
      // The first space parts the two, so a label may hold more spaces but an entry needs at least
      // one. Without it, indexOf gives -1 and the icon's name becomes the entry less its last
      // character.
      const [icon, label] = iconAndLabel(entry);
      const isChosen = index === chosen;
      // The patch comes first to lie under the icon and label, and an empty list stands for no
      // piece. A chosen index of -1 matches no entry, which suits menus of actions.
      return [
        isChosen ? this.box([0, 0, width, 36], tint) : [],
        this.icon(icon, 12, 8, 20, isChosen ? accent : quiet),
        this.text(label, [42, 9, width - 50], 14, isChosen ? { fontColor: accent, ...bold } : { fontColor: ink }),
      ];
    });
  }

  /** The left side of an application, 220 wide. */
  sidebar(name: string, logo: string, entries: readonly string[], height: number, chosen = 0): Pieces {
    return [
      this.box([0, 0, 220, height], this.look.paper, 0, this.look.line),
      this.badge(logo, [20, 20, 32, 32], '#FFFFFF', this.look.accent),
      this.text(name, [62, 24, 140], 18, bold),
      at(12, 80, this.menu(entries, 196, chosen)),
      at(20, height - 56, this.person('Maya Okafor', 'Administrator', 180)),
    ];
  }

  /** 36 high. */
  person(name: string, detail: string, width: number): Pieces {
    return [this.avatar(name, 0, 0, 36), this.text(name, [46, 0, width - 46], 14, bold), this.note(detail, [46, 19, width - 46], 12)];
  }

  /** The top of a website, 72 high. */
  header(name: string, logo: string, links: readonly string[], action: string, width: number): Pieces {
    // The links are centred as a block: three of 100 in a width of 960 start at 330. No ground is
    // drawn here, so the caller puts one underneath.
    return [
      this.badge(logo, [48, 20, 32, 32], '#FFFFFF', this.look.accent),
      this.text(name, [90, 23, 160], 20, bold),
      at(
        (width - links.length * 100) / 2,
        26,
        spreadAcross(100, links, (link) => this.note(link, [0, 0, 100], 15, centredText)),
      ),
      this.button(action, [width - 168, 16, 120, 40]),
    ];
  }

  /** The screen of a phone, 360 by 760, with its status bar. */
  phone(fill = this.look.paper): Pieces {
    // The ground must stay first and enclose the rest, because withMargin compares the others with
    // the first piece to tell a full screen from a loose part.
    return [this.box([0, 0, 360, 760], fill, 36, '#CDD3DC'), this.statusBar()];
  }

  statusBar(): Pieces {
    const icons = spreadAcross(22, ['antenna-bars-5', 'wifi', 'battery-3'], (name) => this.icon(name, 272, 18, 18, this.look.ink));
    return [this.text('10:30', [28, 18, 60], 14, bold), icons];
  }

  /** The foot of a phone's screen, 64 high. */
  tabBar(entries: readonly string[], chosen = 0): Pieces {
    const step = 340 / entries.length;
    const tab = (entry: string, index: number) => {
      const [icon, label] = iconAndLabel(entry);
      const fontColor = index === chosen ? this.look.accent : this.look.quiet;
      // Tabs start 10 from the left. With four entries step is 85, so the icon, 24 wide at 40.5,
      // and the label, 85 wide at 10, share the centre 52.5; the halves are rounded when the XML
      // is written.
      return [this.icon(icon, step / 2 - 2, 11, 24, fontColor), this.text(label, [10, 37, step], 11, { fontColor, ...centredText })];
    };
    return [this.rule(0, 0, 360), spreadAcross(step, entries, tab)];
  }

  /** A line of a list such as "coffee Breakfast|Today|€8", 44 high. */
  row(entry: string, width: number): Pieces {
    const [head = '', detail = '', end] = entry.split('|');
    const [icon, label] = iconAndLabel(head);
    // Without a third part, or with an empty one, the row ends in a chevron. The bold label stops
    // at width - 84, just where the end text begins.
    return [
      this.badge(icon, [0, 0, 44, 44]),
      this.text(label, [56, 2, width - 140], 15, bold),
      this.note(detail, [56, 23, width - 130]),
      end ? this.text(end, [width - 84, 12, 84], 15, { ...bold, ...right }) : this.icon('chevron-right', width - 20, 12),
    ];
  }
}

/** "home Overview" is an icon's name and a label. */
export const iconAndLabel = (entry: string): [icon: string, label: string] => [
  entry.slice(0, entry.indexOf(' ')),
  entry.slice(entry.indexOf(' ') + 1),
];
