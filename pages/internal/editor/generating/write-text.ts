import { htmlEncode } from '../../common/utils/escaping.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import { mergeProperty } from '../model/sharing/merge.ts';
import type { Builder } from './AIToolsController.ts';

/**
 * Writes a text into the component that `data` names by its eid. It comes as plain text, from a model. What people have changed in the
 * `existingText` while that was rewritten stays.
 */
export const writeText: Builder = async ({ editor }, { data = {} }, page) => {
  await editor.loadPage(page);
  const component = page.getComponentByID(String(data.component));
  if (!component) return [];
  const present = String(Reflect.get(component, 'text'));
  const written = markupOf(String(data.generatedtext ?? ''));
  const text = mergeProperty(component, 'text', String(data.existingText ?? present), written, present);
  QZ_ChangeManager.edit([component], () => Object.assign(component, { text }), { page });
  if (page === editor.page) editor.followWriting();
  return [component];
};

export const markupOf = (text: string): string => htmlEncode(text.trim()).replaceAll(/\r?\n/g, '<br>');
