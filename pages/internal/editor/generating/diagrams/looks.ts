import { htmlEncode } from '#common/utils/escaping.ts';
import { type ArtworkEntry, assetPath, isShapeCaption } from '#contract/artwork.ts';
import { type Diagram, type DiagramFigure, type DiagramNode, figureShapeOf, tintOf } from '#contract/diagram.ts';
import { matchArtwork } from '#contract/match-artwork.ts';
import { inkOn } from '#contract/powerups/design.ts';
import { blankCell, headerLook, writeCells } from '../../components/tables/cells.ts';
import { measureText } from './measure.ts';

/** The look of a node: a component without its place. */
export interface Look {
  readonly t: string;
  readonly w: number;
  readonly h: number;
  /** The room that the text below it takes. */
  readonly below?: { readonly width: number; readonly height: number };
  readonly [key: string]: unknown;
}

const fontSize = 14;
const iconSize = 64;
/** A caption is as wide as this many pictures. */
const captionWrap = 2.5;

const filledWith = (color: string) => ({ ccd: JSON.stringify({ '#ffffff': color, '#1f2925': '#5B6B64' }) });

/** The fill of a diagram's step, with a font colour that stays readable on it. */
export const fillOfStep = (color: string) => ({ ...filledWith(color), fontColor: inkOn(color) });

/** A question, a beginning or an end has a shape of its own. */
function flowLook({ text, color }: DiagramNode, figure: DiagramFigure): Look {
  const room = figure === 'question' ? 130 : 150;
  const words = measureText(text, fontSize, room);
  // A text in a rhombus has half of its box.
  const [w, h] = figure === 'question' ? [210, Math.max(90, 2 * words.height + 26)] : [180, Math.max(56, words.height + 26)];
  return {
    t: 'QZ_ImageComp',
    w,
    h,
    iid: figureShapeOf(figure),
    oes: { width: w, height: h },
    // The texts of shapes keep no distance from the edge.
    text: words.lines.map(htmlEncode).join('<br>'),
    showAltText: true,
    fontSize,
    ...(color ? fillOfStep(color) : filledWith(tintOf(figure))),
  };
}

export function flowLooks({ linkDataArray }: Diagram): (node: DiagramNode) => Look {
  const [leaving, reached] = [new Map<string, number>(), new Set(linkDataArray.map(({ to }) => to))];
  for (const { from } of linkDataArray) leaving.set(from, (leaving.get(from) ?? 0) + 1);
  return (node) => {
    const ways = leaving.get(node.key) ?? 0;
    if (node.figure) return flowLook(node, node.figure);
    if (ways > 1 || /\?\s*$/.test(node.text)) return flowLook(node, 'question');
    return flowLook(node, ways === 0 || !reached.has(node.key) ? 'end' : 'step');
  };
}

/** Packs whose figures stand for anything: that for a node which names none, and the size of all. Layouts have their text below. */
const figured: Readonly<Record<string, { readonly usual: string; readonly w: number; readonly h: number; readonly hasCaption?: true }>> = {
  'uml-general': { usual: 'class.svg', w: 150, h: 110 },
  weblayouts: { usual: 'article.svg', w: 160, h: 120, hasCaption: true },
  mobilelayouts: { usual: 'list.svg', w: 84, h: 160, hasCaption: true },
};

/** The picture of a pack that the text names; without one the usual figure of the pack, or a plain box. */
export function pictureLook({ text, color }: DiagramNode, pack: string, entries: readonly ArtworkEntry[]): Look {
  const figure = Object.hasOwn(figured, pack) ? figured[pack] : undefined;
  const found = matchArtwork(text, entries) ?? entries.find(({ n }) => n === figure?.usual);
  if (!found) {
    const { height } = measureText(text, fontSize, 112);
    return {
      t: 'QZ_Rectangle2',
      w: 136,
      h: Math.max(iconSize, height + 24),
      text: htmlEncode(text),
      fontSize,
      fc: [color ?? '#FFFFFF'],
      bc: ['#8C9892'],
      br: [8],
    };
  }
  const path = assetPath('shapes', pack, found.n);
  const hasCaption = figure ? figure.hasCaption : isShapeCaption(path);
  const { w = iconSize, h = iconSize } = figure ?? {};
  const own = { t: 'QZ_ImageComp', w, h, iid: path, text: htmlEncode(text), showAltText: true, fontSize: 13 };
  if (!hasCaption) return figure ? own : { ...own, w: 140, h: 80 };
  const { width, height } = measureText(text, 13, captionWrap * w);
  return { ...own, below: { width, height: height + 6 }, caption: true, maintainSize: true, captionWrapSize: captionWrap };
}

const [columnWidth, rowHeight] = [130, 35];

/** The rows of a table: its name, then each column with its type. */
export function tableLook({ text, columns = [] }: DiagramNode): Look {
  const rows = [[text, ''], ...columns.map(({ name, type }) => [name, type])];
  const cells = rows.map((row, down) =>
    row.map((content, across) => ({
      ...blankCell,
      fontSize: 13,
      textPadding: 10,
      height: rowHeight,
      width: columnWidth,
      ...(down === 0 && headerLook),
      id: crypto.randomUUID(),
      text: htmlEncode(content),
      ...(down > 0 && across > 0 && { fontColor: '#6A7570' }),
    })),
  );
  return {
    t: 'QZ_AdvancedDataGrid',
    w: 2 * columnWidth,
    h: rows.length * rowHeight,
    gridLayout: writeCells(cells),
    verticalGridLines: false,
  };
}

/** The middle of a column's row, from the top of its table, in per cent. */
export function rowSpot({ columns = [] }: DiagramNode, name: string): number {
  const row = columns.findIndex((column) => column.name === name) + 1;
  return Math.round((1000 * (row + 0.5)) / (columns.length + 1)) / 10;
}
