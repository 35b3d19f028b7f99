import './print.css';
import '../canvas/sheets/stage.css';
import { doAllThatIsDue } from '#common/utils/next-frame.ts';
import { type PageArea, printableScale } from '#contract/main/sheets.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import { backgroundOf, grownArea, growthOf, pageArea } from '../canvas/sheets/sheets.ts';
import { isOverlong, shorten } from '../canvas/sheets/shorten.ts';
import { darkenPaper, isDark, lightenAllInk } from '../canvas/view/ink.ts';
import type { Fill } from '../components/base/properties.ts';
import { longestSide } from '../model/page-size.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import { createComponent } from '../model/saved/load-page.ts';
import { parseMarkup } from '../model/saved/markup.ts';

/** Around what shows as a whole on pages of its own, in pixels. */
const margin = 32;

/**
 * The open page is printed as on its picture, on a sheet of that size, which the browser fits to the paper. What shows only in part there
 * follows as a whole.
 */
export function followPrinting(editor: EditorController): void {
  const options = { signal: editor.lifetime };
  const sheet = new CSSStyleSheet();
  const whole = Object.assign(document.createElement('div'), { className: 'sheet is-on-pages is-printed', inert: true });
  whole.dataset.theme = 'light';
  let restore: (() => void)[] = [];
  const shown = () => editor.loadedPages.flatMap(({ childComponents }) => childComponents.data.filter(({ isShown }) => isShown));
  const isLightened = () => document.body.classList.contains('has-dark-board');
  const prepare = () => {
    const { page } = editor;
    // A document is printed by itself, on a sheet that it brings.
    if (!page || document.querySelector('body > :is(.doc-print, .pdf-sheet)')) return;
    // Also what lies far from the view, and right after a zoom.
    editor.paintAll();
    editor.drawForPrint(pageArea(editor, page));
    doAllThatIsDue();
    editor.redrawNow();
    const components = shown();
    for (const component of components) component.followPrint?.(true);
    doAllThatIsDue();
    editor.redrawNow();
    const area = grownArea(pageArea(editor, page), components, growthOf(editor, page), longestSide);
    const cut = components.filter((each) => each.isCut);
    const bare = isLightened() ? cut.filter((each) => each.element.matches('.is-lightened') && isSeenThrough(each)) : [];
    // The browser prints what has a filter as a picture: with something as long as these, that takes it minutes.
    if (isLightened()) lightenAllInk(components, (each) => each.isCut);
    // Without anything in it, it would take an empty page.
    if (cut.length > 0) document.body.append(whole);
    restore = cut.filter(isOverlong).map((each) => shorten(each));
    // Dark words would stand on the dark board.
    for (const { element } of bare) {
      element.style.background = '#fff';
      restore.push(() => element.style.removeProperty('background'));
    }
    const rules = cut.map((component, index) => layWhole(component, whole, `whole-${index}`));
    const background = backgroundOf(page);
    if (isLightened() && isDark(background))
      for (const [index, component] of cut.entries()) darkenPaper(component, whole.children[index]?.children ?? []);
    sheet.replaceSync([layOpenPage(area, background), ...rules].join('\n'));
    document.adoptedStyleSheets.push(sheet);
  };
  const finish = () => {
    document.adoptedStyleSheets = document.adoptedStyleSheets.filter((each) => each !== sheet);
    whole.replaceChildren();
    whole.remove();
    for (const bringBack of restore.splice(0)) bringBack();
    if (isLightened()) lightenAllInk(shown());
    for (const component of shown()) component.followPrint?.(false);
    editor.drawForPrint();
  };
  addEventListener('beforeprint', prepare, options);
  addEventListener('afterprint', finish, options);
}

const isSeenThrough = ({ fillType, fillAlpha = 1 }: QZ_Component & Partial<Fill>): boolean => fillType === 'none' || fillAlpha < 1;

const asInTheLight = `
    .has-dark-board {
      --in-the-dark: none;
      --before-the-dark: none;
      .is-lightened { filter: none !important }
      .is-lightened > [data-toned] { color-scheme: light !important }
    }`;

/** The rules for the sheet of the open page. A board begins with what lies on it, wherever that is, and a white one prints as in the light. */
function layOpenPage(area: PageArea, background: string): string {
  const scale = printableScale(area);
  const [x, y, width, height] = [area.x * scale, area.y * scale, area.width * scale, area.height * scale];
  return `
  @page open-page { size: ${width}px ${height}px; margin: 0 }
  @media print {
    .editor-area > .editor-pages {
      width: ${width}px !important;
      height: ${height}px !important;
      background: ${CSS.supports('color', background) ? background : '#fff'} !important;
    }
    .editor-area > .editor-pages > [id^="qzPage"] { position: absolute; left: ${-x}px; top: ${-y}px; scale: ${scale}; transform-origin: 0 0 }
    ${isDark(background) ? '' : asInTheLight}
  }`;
}

/** Lays out a copy, which stays so, and answers the rule for pages of this name. */
function layWhole(component: QZ_Component, whole: HTMLElement, name: string): string {
  const copy = createComponent(parseMarkup(component.e2xml.formXML()).firstElementChild as Element);
  const pages = whole.appendChild(Object.assign(document.createElement('div'), { className: 'sheet-pages' }));
  pages.style.setProperty('page', name);
  copy.goToPlace?.(component.getPlace?.());
  void copy.element;
  copy.renderNow();
  let size = { width: 1, height: 1 };
  for (let part = 0, next = copy.layOnPaper?.(pages, part); next; next = copy.layOnPaper?.(pages, ++part)) size = next;
  return `@page ${name} { size: ${size.width + 2 * margin}px ${size.height + 2 * margin}px; margin: ${margin}px }`;
}
