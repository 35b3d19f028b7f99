import { htmlEncode } from '#common/utils/escaping.ts';
import { areOverlapping, type Point } from '#common/utils/geometry.ts';
import { pastedItems } from '#common/utils/pasted-items.ts';
import { clamp } from '#contract/clamp.ts';
import { growToText } from '../../components/base/fitting-size.ts';
import type { Chart } from '../../components/charts/Chart.ts';
import type { QZ_Text } from '../../components/shapes/QZ_Text.ts';
import { boxAround } from '../../model/box-around.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { isTabular, parseSheetText } from '../../powerups/spreadsheet/delimited.ts';
import type { EditorController } from '../EditorController.ts';
import { roomForPaste } from '../edit/paste-place.ts';
import { areNotes } from './are-notes.ts';
import { pasteDrawing } from './paste-drawing.ts';

const [gap, inRow] = [16, 5];

/** `place` is the middle of what comes. */
export async function pasteText(editor: EditorController, text: string, place: Readonly<Point>): Promise<void> {
  // The first line may be indented as the others are.
  const words = text.replace(/^(?:[^\S\r\n]*[\r\n]+)+/, '').trimEnd();
  if (!words || (await pasteDrawing(editor, words.trim(), place))) return;
  // What was placed last and is still selected waits for its content.
  if (editor.justPlaced?.takePaste?.(text)) return;
  const areCells = isTabular(text) || /^[^\r\n]*\t[^\r\n]*$/.test(words.trim());
  const [selected, other] = editor.selectedItems;
  if (areCells && !other && isChart(selected)) {
    const { fillChart } = await import('../../components/charts/data-editor/fill-chart.ts');
    return fillChart(selected, parseSheetText(text));
  }
  const findRoom = await roomForPaste(editor);
  if (areCells) {
    const { pasteCells } = await import('./paste-cells.ts');
    const arePasted = await pasteCells(editor, text, (table) => lay(editor, [table], place, findRoom));
    return arePasted ? undefined : (await import('./paste-table.ts')).pasteTable(editor, text, place);
  }
  const { page } = editor;
  const room = (page?.frames?.at(place) ?? editor.pageSize).width - 2 * gap;
  const made = await Promise.all(piecesOf(words).map(({ type, ...values }) => make(editor, type, values, room)));
  const components = made.filter((component) => component !== null);
  if (!editor.isEditing || editor.page !== page || components.length === 0) return;
  QZ_ChangeManager.edit([components], () => lay(editor, components, place, findRoom));
  editor.selectItems(components);
}

const isChart = (item: object | undefined): item is Chart => item !== undefined && 'CHART' in item;

/** The components that a text becomes: on a board each short line is a note of its own, and addresses show what they lead to. */
function piecesOf(words: string): { readonly type: string; readonly [name: string]: unknown }[] {
  const lines = words.split(/\s*[\r\n]+\s*/);
  if (lines.every(isAddress)) return lines.map((embedURL) => ({ type: 'QZ_Embed', embedURL }));
  if (qz_main.IDEAMODE && areNotes(words))
    return lines.map((line) => ({ type: 'QZ_Note2', text: htmlEncode(pastedItems(line)[0] ?? line) }));
  const text = words.split(/\r\n?|\n/).map(asWritten);
  return [{ type: 'QZ_Text', text: text.join('<br>'), esize: { width: words.length > 60 ? 480 : 240, height: 24 } }];
}

/** A line as markup. Its indentation becomes hard spaces, of which a browser shows more than one. */
const asWritten = (line: string): string => htmlEncode(line.trimEnd().replaceAll('\t', '    ')).replace(/^ | (?= )/g, '\u00a0');

/** Makes a component as if it had been placed by hand. A text is as wide as its letters need, and no wider than there is room. */
async function make(editor: EditorController, type: string, values: object, room: number): Promise<QZ_Component | null> {
  const component = await editor.newComponent(type);
  if (!component) return null;
  const { fontSize } = component as QZ_Text;
  editor.startWith(component, values);
  const { width, height } = component.esize;
  if (type === 'QZ_Text') component.esize = { width: Math.min(room, (width * (component as QZ_Text).fontSize) / fontSize), height };
  return component;
}

/**
 * Lays the components in rows around the place, each as high as its words need. What has no room in a section lies beneath all that is
 * there, and that grows.
 */
function lay(
  editor: EditorController,
  components: readonly QZ_Component[],
  { x, y }: Readonly<Point>,
  findRoom: Awaited<ReturnType<typeof roomForPaste>>,
): void {
  const [first] = components;
  const { page } = editor;
  if (!first || !page) return;
  const frame = page.frames?.at({ x, y });
  const before = frame?.contents ?? [];
  const widest = frame ? Math.max(1, Math.floor((frame.width - gap) / (first.width + gap))) : inRow;
  const columns = Math.min(inRow, widest, Math.ceil(Math.sqrt(components.length)));
  const left = Math.round(x - (columns * (first.width + gap) - gap) / 2);
  let top = Math.round(y - first.height / 2);
  for (let start = 0; start < components.length; start += columns) {
    const row = components.slice(start, start + columns);
    for (const [index, component] of row.entries()) {
      const corner = editor.keepOnPage({ x: left + index * (component.width + gap), y: top });
      editor.loadNewComponent(component, corner.x + component.width / 2, corner.y + component.height / 2);
      growToText(component);
    }
    top += Math.max(...row.map(({ height }) => height)) + gap;
  }
  const { width, height, ...corner } = boxAround(components);
  // A board has no edge.
  const sheet = qz_main.IDEAMODE ? undefined : { x: 0, y: 0, ...editor.pageSize };
  const room = frame?.getClipRect() ?? sheet;
  const across = room ? within(corner.x, width, room.x, room.width) : corner.x;
  const down = room ? within(y - height / 2, height, room.y, room.height) : y - height / 2;
  const isTaken = before.some((other) => areOverlapping(other, { x: across, y: down, width, height }));
  const lacksRoom = room !== undefined && frame !== undefined && (isTaken || height + 2 * gap > room.height);
  const beneath = Math.max(room?.y ?? 0, ...before.map((other) => other.y + other.height)) + gap;
  const near = editor.keepOnPage({ x: across, y: lacksRoom ? beneath : down });
  const end = frame ? near : findRoom({ ...near, width, height }, components);
  for (const component of components) component.moveBy(Math.round(end.x - corner.x), Math.round(end.y - corner.y));
  if (lacksRoom) page.frames?.grow(frame, ...components);
}

/** Whole in the section that it comes to, as long as that has the room. */
function within(from: number, length: number, start: number, room: number): number {
  const most = start + room - gap - length;
  return most < start + gap ? from : clamp(from, start + gap, most);
}

function isAddress(line: string): boolean {
  return /^(https?:\/\/|www\.)\S+$/i.test(line) && URL.canParse(line.replace(/^www/i, 'https://www'));
}
