import { htmlEncode } from '../../common/utils/escaping.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import { mergeProperty } from '../model/sharing/merge.ts';
import type { Builder } from './AIToolsController.ts';

/**
 * Writes a text into the component that `data` names by its eid. It comes as plain text, from a model. What people have added to the
 * `existingText` while that was rewritten stays. Where they have rewritten the same words, two sentences would become one that says nothing:
 * the answer stands alone, and undoing it brings theirs back.
 */
export const writeText: Builder = async ({ editor }, { data = {} }, page) => {
  const component = page.getComponentByID(String(data.component));
  if (!component) return [];
  const present = String(Reflect.get(component, 'text'));
  const written = markupOf(String(data.generatedtext ?? ''));
  const merge = (yields: boolean) => mergeProperty(component, 'text', String(data.existingText ?? present), written, present, yields);
  const text = merge(false) === merge(true) ? merge(false) : written;
  QZ_ChangeManager.edit([component], () => Object.assign(component, { text }), { page });
  if (page === editor.page) editor.followWriting();
  return [component];
};

export const markupOf = (text: string): string => htmlEncode(text.trim()).replaceAll(/\r?\n/g, '<br>');
