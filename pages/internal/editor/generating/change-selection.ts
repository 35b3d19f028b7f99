import type { Frame } from '../components/sections/Frame.ts';
import { followGrowth } from '../components/sections/make-room.ts';
import { boxAround, outerBox } from '../model/box-around.ts';
import { compactOf } from '../model/compact-form.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import type { ComponentBuilder } from './AIToolsController.ts';
import { changeTexts } from './changing.ts';
import { namedOn } from './named-changes.ts';
import { editByAI } from './own-edits.ts';
import { prepareLayout } from './place-layout.ts';

/** Changes components of the page, by their `cid`, and adds new ones beside them. What people have done to them meanwhile stays. */
export const changeSelection: ComponentBuilder = async ({ editor }, { data = {} }, page) => {
  const { c, remove } = namedOn(page, { removed: [], ...JSON.parse(String(data.generatedui)) });
  const place = await prepareLayout(editor, { c });
  /** What each said when the model was asked. */
  const texts = new Map(compactOf(Object(data.layout)).map(({ id, text }) => [id, String(text ?? '')]));
  if (!editor.EDITOR) return [];
  let changed: readonly QZ_Component[] = [];
  const change = () => {
    const known = remove();
    let write = () => {
      changed = place({ page, known, at: { x: 0, y: 0 } });
    };
    for (const component of known.values()) {
      const [text, writeAll] = [texts.get(component.cid), write];
      if (text !== undefined) write = () => changeTexts(component, new Map([['text', text]]), writeAll);
    }
    write();
    const added = changed.filter((each) => !known.has(each.cid));
    const [section] = compactOf(Object(data.layout)).flatMap(({ id = '', t }) =>
      t === 'QZ_Section' ? (page.getComponentByCID(id) ?? []) : [],
    );
    if (section) holdAdded(page, section, added);
  };
  editByAI([null], change, { page });
  editor.resizePage();
  editor.saveUnasked();
  return changed;
};

/** A section grows to what was added at its foot. */
function holdAdded(page: QZ_Page, section: QZ_Component, added: readonly QZ_Component[]): void {
  if (added.length === 0) return;
  const before = outerBox(section);
  const { x, y, width, height } = boxAround(added);
  const end = (from: number, length: number) => Math.max(length, from + margin);
  const size = { width: end(x + width - section.x, section.width), height: end(y + height - section.y, section.height) };
  if (size.width === section.width && size.height === section.height) return;
  // What lay below it makes room, and does not come to lie in it.
  const own = [...(section as Frame).contents, ...added];
  section.esize = size;
  followGrowth(page, section, before, own);
}

const margin = 20;
