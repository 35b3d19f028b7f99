/*
 * Draws the sections of the panel that is shown for a page: device, background and, where there
 * are other pages, the master. The rows read page and project afresh at each drawing and write
 * through the edit manager, the grid controller or the page controller. Size and background follow
 * the same rule for where a change goes, and offer the same pair of controls once the page differs
 * from the project.
 */
import { html, nothing } from 'lit';
import { checkBox, dropDown, panelSection } from '#common/widgets/controls.ts';
import { isOpen } from '../../components/base/sections.ts';
import { sizeSettingsOf } from '../../model/page-size.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { colorControls, type PageSizeValues, sizeControls } from './controls.ts';
import type { PageSetupController } from './PageSetupController.ts';

/**
 * The device and size of the page, its background and its master. The only page of a project shares them with those that are to come;
 * of several, a change is about the one on show, until the user wants it for all.
 */
export function pagePanel(setup: PageSetupController): unknown {
  const { editor } = setup;
  const { page } = editor;
  if (!page) return nothing;
  return [
    panelSection('Device', isOpen(editor, 'PageDevice'), sizeRows(setup, page)),
    panelSection('Background', isOpen(editor, 'PageBackground'), backgroundRows(setup, page)),
    editor.hasFeature('pageController') && setup.hasOtherPages
      ? panelSection('Master page', isOpen(editor, 'PageMaster'), masterRow(setup, page))
      : nothing,
  ];
}

function sizeRows(setup: PageSetupController, page: QZ_Page): unknown {
  const { editor, hasOtherPages } = setup;
  const { editManager, projectObj } = editor;
  const size = sizeSettingsOf(page, projectObj);
  // A page that already has its own size keeps getting the changes even when it is the only one
  // left, because a change of the project's size would not show on it.
  const change = (next: PageSizeValues) =>
    hasOtherPages || page.overrideSize ? editManager.setPageSize(next) : editManager.setProjectSize(next);
  // Refusing the question leaves everything as it is. What is handed on is the size from the last
  // drawing, which is the one the user sees.
  const useForAll = async () => (await setup.mayResizeAll()) && editManager.setSizeOfAll(size);
  return [
    sizeControls(editor, 'Device', size, change),
    hasOtherPages && page.overrideSize ? forAll('A size of its own', () => editManager.setPageSize(null), useForAll) : nothing,
  ];
}

function backgroundRows(setup: PageSetupController, page: QZ_Page): unknown {
  const { editor, hasOtherPages } = setup;
  const { editManager } = editor;
  const grids = qz_main.gridController;
  // The project's background is read from the grid controller, so without it the section has no
  // rows.
  if (!grids) return nothing;
  const color = page.overrideBackground ? page.backgroundColor : grids.backgroundColor;
  const paint = (next: string) =>
    hasOtherPages || page.overrideBackground ? editManager.setPageBackground(next) : grids.setBackground(next);
  // Both writes belong to one edit, so a single undo takes them back together. The project gets
  // the colour before the page gives up its own, and the page looks the same afterwards. Unlike
  // the size, this asks no question.
  const useForAll = () =>
    QZ_ChangeManager.edit([color], () => {
      grids.setBackground(color);
      editManager.setPageBackground(null);
    });
  return [
    colorControls('Page colour', color, paint, grids),
    hasOtherPages && page.overrideBackground
      ? forAll('A colour of its own', () => editManager.setPageBackground(null), useForAll)
      : nothing,
  ];
}

/** Stands where the page differs from the others: the tick makes it like them, the button makes them like it. */
const forAll = (label: string, drop: () => void, useForAll: () => unknown) => [
  checkBox(label, { value: true, write: drop }, { width: 'wide' }),
  html`<button class="qz-btn is-wide" @click=${useForAll}>Use for all pages</button>`,
];

/**
 * The page itself is left out, so it cannot become its own master, and so are folders. No master
 * is an empty text on the page, but the list needs an entry for it: `none` stands for it here and
 * is turned back into the empty text when written.
 */
function masterRow({ editor }: PageSetupController, page: QZ_Page): unknown {
  const others = QZ_PagePool.getPages().data.filter((other) => other !== page && !other.folder);
  const options = { none: 'None', ...Object.fromEntries(others.map(({ eid, pageName }) => [eid, pageName])) };
  const write = async (eid: string) => (await editor.use('pageController'))?.setMaster(eid === 'none' ? '' : eid);
  return dropDown<string>('Master page', { value: page.masterPage || 'none', write }, options, { width: 'wide' });
}
