import { markupOf } from '#contract/markup.ts';
import { growToText, rewrite } from '../components/base/fitting-size.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { mergeProperty } from '../model/sharing/merge.ts';
import type { AIToolsController, ComponentBuilder } from './AIToolsController.ts';
import { editByAI } from './own-edits.ts';
import { roomFor } from './place-freely.ts';
import { reword } from './words/looks.ts';
import { isRich } from './words/rich.ts';

/**
 * Writes a text into the component that `data` names by its eid. It comes as plain text, from a model, and words that stay keep their looks. What people have added to the
 * `existingText` while that was rewritten stays. Where they have rewritten the same words, two sentences would become one that says nothing:
 * the answer stands alone, and undoing it brings theirs back.
 */
export const writeText: ComponentBuilder = async (tools, { data = {} }, page) => {
  const { editor } = tools;
  if (data.components || !data.component) return writeInto(tools, data, page);
  const component = page.getComponentByID(String(data.component));
  if (!component) return [];
  const present = String(Reflect.get(component, 'text'));
  const before = String(data.existingText ?? present);
  const words = String(data.generatedtext ?? '').trim();
  const written = isRich(component) ? reword(before, words, false) : markupOf(words);
  const merge = (yields: boolean) => mergeProperty(component, 'text', before, written, present, yields);
  const text = merge(false) === merge(true) ? merge(false) : written;
  editByAI([component], () => rewrite(component as Writable, text), { page });
  if (page === editor.page) editor.followWriting();
  return [component];
};

/** Into the texts that were selected when it was asked for, as one undo step; a new one where there were none. */
async function writeInto(tools: AIToolsController, { components = [], generatedtext }: Written, page: QZ_Page) {
  const { editor } = tools;
  const text = markupOf(String(generatedtext ?? ''));
  const texts = components.flatMap((cid) => page.getComponentByCID(cid) ?? []);
  if (components.length === 0) return addText(tools, text, page);
  if (texts.some((component) => component === editor.textEditor?.component)) editor.stopEditingText();
  editByAI(texts, (component) => rewrite(component as Writable, text), { page });
  return texts;
}

/** The width of a new text, and its distance from what is left of its room. */
const [width, indent] = [320, 50];

async function addText(tools: AIToolsController, text: string, page: QZ_Page) {
  const { editor } = tools;
  const [component, room] = await Promise.all([editor.newComponent('QZ_Text'), roomFor(editor, page)]);
  if (!component || !editor.EDITOR) return [];
  const { x, y } = room(indent + width, 200);
  const add = () => {
    Object.assign(component, { text, esize: { width, height: component.height } });
    component.moveBy(x + indent - component.x, y - component.y);
    page.addComponent(component);
    growToText(component);
  };
  editByAI([component], add, { page });
  tools.noteImportedComp(component);
  return [component];
}

type Writable = QZ_Component & { text: string };

interface Written {
  readonly components?: readonly string[];
  readonly generatedtext?: unknown;
}
