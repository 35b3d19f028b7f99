import { guidGenerator } from '#common/utils/ids.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { Placeable } from '../../canvas/input/start-placing.ts';
import { boxAround } from '../../model/box-around.ts';
import { readCopy } from '../../model/saved/copy-document.ts';
import { outerText, parseMarkup } from '../../model/saved/markup.ts';

/** Kinds that stored pages still hold, and what is placed in their stead. */
const successors = new Map([
  ['QZ_Button', 'QZ_Button2'],
  ['QZ_Rectangle', 'QZ_Rectangle2'],
]);

/** A new component of a kind; null when its code cannot be loaded. */
export async function newKind(editor: EditorController, type: string): Promise<Placeable | null> {
  const component = await editor.newComponent(successors.get(type) ?? type);
  if (!component) return null;
  const { width, height, resizes } = component;
  const room = editor.pageSize.width - 2 * margin;
  // On the page of a phone a map or a chart is no wider than that.
  if (width > editor.pageSize.width && resizes === 'both') component.resizeTo({ width: room, height: Math.round((height * room) / width) });
  return { components: [component], add: (x, y) => editor.placeComponent(component, { x, y }) };
}

/** The space beside what takes the width of its page. */
const margin = 16;

/** The content of a saved component, ready to be placed; null when there is none. */
export async function newCopy(editor: EditorController, data: string): Promise<Placeable | null> {
  const copy = await readCopy(data);
  const components = copy?.createComponents() ?? [];
  if (!copy || components.length === 0) return null;
  const start = boxAround(components);
  return { components, add: (x, y) => void editor.editManager.addCopies(copy, [{ dx: x - start.x, dy: y - start.y }]) };
}

/** The master of a symbol as a new instance of it: one group with the symbol's name, whose members name what they follow. */
export function asInstance(master: string, symbolid: string, name: string): string {
  const library = parseMarkup(master).firstElementChild;
  if (!library) return master;
  const components = [...library.querySelectorAll('component')];
  const groups = [...library.querySelectorAll('qzgroup')];
  const loose = components.filter((component) => !component.getAttribute('groupid'));
  const outermost = groups.filter((group) => !group.getAttribute('parent'));
  let [whole] = outermost;
  if (!whole || outermost.length + loose.length > 1) {
    whole = library.appendChild(library.ownerDocument.createElement('qzgroup'));
    whole.id = guidGenerator();
    for (const group of outermost) group.setAttribute('parent', whole.id);
    for (const component of loose) component.setAttribute('groupid', whole.id);
  }
  for (const group of groups) group.removeAttribute('symbolid');
  whole.setAttribute('symbolid', symbolid);
  whole.setAttribute('name', name);
  for (const component of components) {
    component.setAttribute('symbol', symbolid);
    component.setAttribute('symbolcid', component.getAttribute('cid') ?? '');
  }
  return outerText(library);
}
