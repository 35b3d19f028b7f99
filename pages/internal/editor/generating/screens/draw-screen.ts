import type { PaintObject } from '../../../../../contract/paint-object.ts';
import { shell } from '../../../common/shell.ts';
import type { Frame } from '../../components/sections/Frame.ts';
import type { Builder } from '../AIToolsController.ts';
import { fillFrame } from '../fill-frame.ts';
import { placeFreely } from '../place-freely.ts';
import { componentsOf } from './components-of.ts';
import { keepPictures } from './keep-pictures.ts';

/** So wide is a screen where nobody says it, in pixels. */
const widths: Readonly<Record<string, number>> = { mobile: 390, tablet: 820, desktop: 1280 };

/** Makes components of a screen that was measured, or that comes as HTML. Each can be edited by itself; all are one group. */
export const drawScreen: Builder = async ({ editor }, gdata, page) => {
  const { data = {}, apptype = 'desktop', isSketchy } = gdata;
  const width = widths[String(apptype)] ?? 1280;
  const measured: readonly PaintObject[] =
    gdata.paintObjects ?? JSON.parse(await shell.htmlToPaintObjectsJson(String(data.html ?? ''), width));
  if (!Array.isArray(measured) || measured.length === 0) return [];
  const objects = await keepPictures(editor, measured);
  const hasIcons = objects.some(({ container }) => container.type === 'icon');
  const artwork = hasIcons && (await editor.use('artworkController'));
  // A screen does without icons that cannot be had.
  const icons = (artwork && (await artwork.packs.list('icons', 'default').catch(() => []))) || [];
  const wantsHand = /\b(sketchy|hand-?drawn|rough)\b/i.test(String(data.userPrompt ?? data.prompt ?? ''));
  const layout = { c: componentsOf(objects, { isSketchy: isSketchy === true || wantsHand || editor.isSketchy, icons }) };
  const frame = page.getComponentByCID(String(data.frame ?? '')) as Frame | null;
  return frame ? fillFrame(editor, page, { frame, layout, title: '' }) : placeFreely(editor, page, layout);
};
