/*
 * Holds flowchart, basic, arrow and UML shapes as SVG path data. Small helpers write the outlines
 * that recur, and `pictures` turns each table of shapes into pictures of one category, whose SVG
 * text is put together on `draw`. The tables are built while the module loads, so constants such
 * as `box` and `circle` must stand above them; `pictures` is a function declaration and may stand
 * below.
 */
import { type StockPicture, svg } from './StockPicture.ts';

/** The size, the outline that is filled, and the lines upon it. */
type Shape = readonly [width: number, height: number, outline: string, lines?: string];

/**
 * Outlines keep 1 away from the edge of the picture, because half of the 1.5 wide stroke lies
 * outside the path and would be cut off.
 */
const box = (width: number, height: number) => `M1 1H${width - 1}V${height - 1}H1z`;

/**
 * Runs clockwise from the end of the top left corner. The radius may be at most half of the
 * shorter side less 2; beyond that a straight part turns negative and the path runs back over
 * itself.
 */
const rounded = (width: number, height: number, radius: number) => {
  // The signs give the direction in which a corner leads: (1, 1) goes right and down, (-1, 1) left
  // and down.
  const corner = (dx: number, dy: number) => `a${radius} ${radius} 0 0 1 ${dx * radius} ${dy * radius}`;
  // For 140 by 70 with radius 12 the straight parts are 114 and 44. For `start_end`, 56 high with
  // radius 27, nothing is left of the sides and the ends become half circles.
  const [across, down] = [width - 2 - 2 * radius, height - 2 - 2 * radius];
  return `M${1 + radius} 1h${across}${corner(1, 1)}v${down}${corner(-1, 1)}h${-across}${corner(-1, -1)}v${-down}${corner(1, -1)}z`;
};

/**
 * Two half arcs, from the leftmost point to the rightmost and back: a single arc that ends where
 * it starts would draw nothing.
 */
const oval = (x: number, y: number, rx: number, ry = rx) => `M${x - rx} ${y}a${rx} ${ry} 0 1 0 ${2 * rx} 0a${rx} ${ry} 0 1 0 ${-2 * rx} 0z`;

/**
 * Spans 1 to 79 in a picture of 80 by 80. Lines upon it must fit this radius: the cross of
 * `junction` starts at 12.4, as 40 - 39 × 0.707 is about 12.4.
 */
const circle = oval(40, 40, 39);
const diamond = 'M60 1L119 45L60 89L1 45z';
/**
 * Shared by both packs. The second path is the fold, which belongs to the lines so that it is not
 * filled.
 */
const note: Shape = [120, 80, 'M1 1H99L119 21V79H1z', 'M99 1V21H119'];

/**
 * The keys become file names, so they must be unique in the whole list, not just in their
 * category: `readPack` keeps one picture for each name.
 */
export const generalShapes = [
  ...pictures('Flowchart', {
    process: [140, 70, box(140, 70)],
    decision: [120, 90, diamond],
    start_end: [140, 56, rounded(140, 56, 27)],
    alternate_process: [140, 70, rounded(140, 70, 12)],
    input_output: [140, 70, 'M25 1H139L115 69H1z'],
    document: [130, 80, 'M1 1H129V66C95 50 45 96 1 70z'],
    documents: [130, 88, 'M1 17H9V9H17V1H129V58H121V66H113V74C85 60 40 102 1 79z', 'M9 17H113V66M17 9H121V58'],
    subroutine: [140, 70, box(140, 70), 'M15 1V69M125 1V69'],
    database: [90, 110, 'M1 15a44 14 0 0 1 88 0V95a44 14 0 0 1 -88 0z', 'M1 15a44 14 0 0 0 88 0'],
    stored_data: [130, 70, 'M17 1H129a16 34 0 0 0 0 68H17a16 34 0 0 1 0 -68z'],
    direct_storage: [130, 70, 'M15 1H115a14 34 0 0 1 0 68H15a14 34 0 0 1 0 -68z', 'M115 1a14 34 0 0 0 0 68'],
    internal_storage: [110, 80, box(110, 80), 'M15 1V79M1 15H109'],
    manual_input: [130, 76, 'M1 21L129 1V75H1z'],
    manual_operation: [140, 70, 'M1 1H139L117 69H23z'],
    preparation: [140, 70, 'M25 1H115L139 35L115 69H25L1 35z'],
    delay: [120, 70, 'M1 1H85a34 34 0 0 1 0 68H1z'],
    display: [140, 70, 'M1 35L27 1H117a22 34 0 0 1 0 68H27z'],
    connector: [80, 80, circle],
    off_page: [80, 80, 'M1 1H79V53L40 79L1 53z'],
    merge: [100, 80, 'M1 1H99L50 79z'],
    or: [80, 80, circle, 'M40 1V79M1 40H79'],
    junction: [80, 80, circle, 'M12.4 12.4L67.6 67.6M67.6 12.4L12.4 67.6'],
    card: [130, 76, 'M21 1H129V75H1V21z'],
    loop_limit: [130, 70, 'M19 1H111L129 19V69H1V19z'],
  }),
  ...pictures('Basics', {
    star: [100, 96, 'M50 1L62 36H99L69 58L80 95L50 73L20 95L31 58L1 36H38z'],
    pentagon: [100, 96, 'M50 1L99 37L80 95H20L1 37z'],
    hexagon: [110, 96, 'M28 1H82L109 48L82 95H28L1 48z'],
    octagon: [100, 100, 'M30 1H70L99 30V70L70 99H30L1 70V30z'],
    cross: [100, 100, 'M33 1H67V33H99V67H67V99H33V67H1V33H33z'],
    heart: [100, 90, 'M50 89C-32 36 14 -24 50 18C86 -24 132 36 50 89z'],
    cloud: [140, 90, 'M30 89a28 28 0 0 1 -4 -55.5a39 39 0 0 1 75 -4a30 30 0 1 1 8 59.5z'],
    cube: [100, 100, 'M1 21L21 1H99V79L79 99H1z', 'M1 21H79V99M79 21L99 1'],
    speech_bubble: [130, 90, 'M11 1H119q10 0 10 10V59q0 10 -10 10H52L26 89V69H11q-10 0 -10 -10V11q0 -10 10 -10z'],
    note,
  }),
  ...pictures('Arrows', {
    arrow_right: [130, 76, 'M1 21H89V1L129 38L89 75V55H1z'],
    arrow_left: [130, 76, 'M129 21H41V1L1 38L41 75V55H129z'],
    arrow_up: [76, 120, 'M21 119V41H1L38 1L75 41H55V119z'],
    arrow_down: [76, 120, 'M21 1V79H1L38 119L75 79H55V1z'],
    double_arrow: [150, 76, 'M1 38L37 1V21H113V1L149 38L113 75V55H37V75z'],
    step: [140, 70, 'M1 1H115L139 35L115 69H1L25 35z'],
  }),
];

/**
 * Lines have to meet their outline by their numbers alone. The circle of `boundary` has its centre
 * at 60 and radius 39, so it begins at 21, where the line "M1 40H21" ends. In `actor` only the
 * head is an outline; body and limbs are lines.
 */
export const umlShapes = [
  ...pictures('Structure', {
    class: [140, 120, box(140, 120), 'M1 29H139M1 91H139'],
    interface: [140, 96, box(140, 96), 'M1 29H139'],
    object: [140, 60, box(140, 60)],
    package: [140, 100, 'M1 1H57V19H139V99H1z', 'M1 19H57'],
    component: [140, 80, 'M13 1H139V79H13V60H1V46H13V34H1V20H13z', 'M13 20H25V34H13M13 46H25V60H13'],
    node: [130, 100, 'M1 15L15 1H129V85L115 99H1z', 'M1 15H115V99M115 15L129 1'],
    artifact: [140, 80, box(140, 80), 'M115 9H125L131 15V29H115zM125 9V15H131'],
    note,
  }),
  ...pictures('Behaviour', {
    actor: [56, 110, oval(28, 15, 14), 'M28 29V72M1 45H55M28 72L4 109M28 72L52 109'],
    use_case: [150, 76, oval(75, 38, 74, 37)],
    state: [140, 70, rounded(140, 70, 16)],
    final_state: [80, 80, circle, oval(40, 40, 26)],
    choice: [120, 90, diamond],
    send_signal: [140, 60, 'M1 1H115L139 30L115 59H1z'],
    receive_signal: [140, 60, 'M1 1H139V59H1L25 30z'],
    fragment: [200, 140, box(200, 140), 'M1 25H55L65 15V1'],
    activation: [18, 120, box(18, 120)],
    boundary: [100, 80, oval(60, 40, 39), 'M1 10V70M1 40H21'],
    control: [80, 88, oval(40, 48, 39), 'M50 1L39 9L50 18'],
    entity: [80, 80, circle, 'M6 79H74'],
  }),
];

/** Pictures that stretch with their box, while their lines keep their width. */
function pictures(category: string, shapes: Record<string, Shape>): StockPicture[] {
  // Without "non-scaling-stroke", a box pulled wide would also get thick upright lines.
  const path = (data: string, fill: string) =>
    `<path d="${data}" fill="${fill}" stroke="#1f2925" stroke-width="1.5" stroke-linejoin="round" vector-effect="non-scaling-stroke"/>`;
  return Object.entries(shapes).map(([name, [width, height, outline, lines]]) => ({
    name,
    category,
    // The lines come second to lie on top of the white outline, and have no fill, or open paths
    // such as the fold of a note would be painted as areas. "none" lets the picture fill its box
    // without keeping its proportions.
    draw: () => svg(width, height, path(outline, '#ffffff') + (lines ? path(lines, 'none') : ''), 'preserveAspectRatio="none"'),
  }));
}
