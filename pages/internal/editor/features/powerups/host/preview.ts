import { htmlEncode } from '#common/utils/escaping.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { getRefactoredText } from '#editor/components/base/layers.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';

const kind = 'powerup-pagepreview';

let ending: AbortController | undefined;

/** The id by which power-ups know a component. */
export const componentLinkId = ({ lid, cid }: QZ_Component): string => lid || cid;

/** Shows the open page as viewers see it, with these texts by the link ids of components. What is stored of them stays as it is. */
export function startPreview(editor: EditorController, title: string, texts: ReadonlyMap<string, string>, ended: () => void): void {
  endPowerupPreview(editor);
  const wasPlaying = editor.PLAYMODE;
  const end = new AbortController();
  ending = end;
  editor.showPreview(true);
  const shown = editor.loadedPages.flatMap(({ childComponents }) =>
    childComponents.data.filter((each) => texts.has(componentLinkId(each))),
  );
  for (const component of shown) showText(component, texts.get(componentLinkId(component)) ?? '');
  editor.holdForPick(kind, { prompt: title, end });
  end.signal.addEventListener('abort', () => {
    ending = undefined;
    for (const component of shown) showOwnText(component);
    if (!wasPlaying) editor.showEditor();
    ended();
  });
}

export function endPowerupPreview(editor: EditorController): void {
  if (ending && editor.SELECTMODE_TYPE === kind) editor.disableSelectMode();
  ending?.abort();
}

/** Shows another text in a component, for whatever draws it. What is stored stays, and is written and shared past this. */
function showText(component: QZ_Component, text: string): void {
  const { text: own } = component as { text?: unknown };
  if (typeof own !== 'string') return;
  const shown = component.plainText ? text : inMarkup(own, text);
  const write = (value: unknown) => void Reflect.set(Object.getPrototypeOf(component), 'text', value, component);
  Object.defineProperty(component, 'text', { get: () => shown, set: write, configurable: true, enumerable: false });
  component.render('text');
}

/** The text that a component shows without a preview. */
export function ownText(component: QZ_Component): string {
  const text: unknown = Reflect.get(Object.getPrototypeOf(component), 'text', component);
  return typeof text !== 'string' ? '' : component.plainText ? text : getRefactoredText(text);
}

function showOwnText(component: QZ_Component): void {
  Reflect.deleteProperty(component, 'text');
  component.render('text');
}

/** A text of one look keeps it. */
function inMarkup(markup: string, text: string): string {
  const template = document.createElement('template');
  template.innerHTML = markup;
  const written = [];
  const walker = document.createTreeWalker(template.content, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) if (walker.currentNode.textContent?.trim()) written.push(walker.currentNode);
  const lines = htmlEncode(text).replaceAll('\n', '<br>');
  const [only, another] = written;
  if (!only || another) return lines;
  const holder = document.createElement('template');
  holder.innerHTML = lines;
  (only as Text).replaceWith(holder.content);
  return template.innerHTML;
}
