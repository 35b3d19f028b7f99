/*
 * Renders the body and the footer of the export dialog as lit templates, both chosen by the name
 * of the controller's current screen. The templates keep no state: they read the controller, and
 * their handlers call its methods or set its fields. Fields set from here go through assign, which
 * redraws the dialog afterwards, since the templates don't watch the controller themselves. A name
 * that no branch takes ends at the selection screen in the body but at the buttons of the add
 * screen in the footer, so a new screen needs a branch in both.
 */
import { html, nothing } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import { counted, sizeText } from '#common/utils/amounts.ts';
import { checkBox, choice, dropDown, toolButton } from '#common/widgets/controls.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { busyLine, progressBar } from '#common/widgets/progress.ts';
import { contentBox } from '../../canvas/view/canvas.ts';
import { powerupItems } from '../../window/powerup-items.ts';
import type { ExportController } from './ExportController.ts';
import type { ExportResult, ExportState, QZ_PageExport } from './ExportState.ts';
import { formats } from './formats/formats.ts';

const paperSizes = { A4: 'A4', A3: 'A3', Letter: 'Letter', Legal: 'Legal' };
const orientations = { portrait: 'Portrait', landscape: 'Landscape' };

/** The dialog shows one screen at a time. */
export function screenBody(exports: ExportController): unknown {
  const { screen } = exports;
  if (screen.name === 'add') return addScreen(exports);
  if (screen.name === 'download') return downloadScreen(exports, screen.result, screen.preview);
  if (screen.name === 'load') {
    return html`<div class="export-stage" id="qzExportImageLoadScreen">${busyLine(screen.text)}${progressBar('Export', screen.share)}</div>`;
  }
  return html`<div class="export-options" id="qzExportSelectedInputScreen">
    <p class="qz-quiet">What is selected becomes one PNG picture with a transparent background.</p>
    ${checkBox('Double size (2x)', option(exports, 'include2x'))}
  </div>`;
}

export function screenFooter(exports: ExportController): unknown {
  const { screen, editor, exportType, include2x } = exports;
  const close = button(screen.name === 'download' ? 'Close' : 'Cancel', () => exports.dialog?.close());
  // exportList draws the other types at scale 2 whatever include2x holds, so the label speaks of
  // 2x only where the box decides it.
  const label = include2x && (exportType === 'images' || screen.name === 'selected') ? 'Export 2x' : 'Export';
  if (screen.name === 'load') return close;
  if (screen.name === 'selected') {
    return html`${close}${button(label, () => exports.exportComponentAsImage(screen.callback, include2x ? 2 : 1), 'is-main')}`;
  }
  if (screen.name === 'download') {
    const take = (event: Event) => exports.exportSelectImageHandler(event);
    return html`${close}<button class="qz-btn is-large is-main" id="qzDownloadImageBtn" @click=${take}>${icon('download')} Download</button>`;
  }
  // The button for the selection passes no scale, unlike the one on the selected screen, and it
  // isn't offered while 2x is on.
  const offersSelection = exportType === 'images' && !include2x && !editor.VIEWER && editor.componentSelect.length > 0;
  return html`${offersSelection ? button('Export selected', () => exports.exportComponentAsImage(), 'export-aside') : nothing}
    ${exportType === 'images' && !qz_main.FILEMODE && !qz_main.PUBLIC && editor.hasFeature('powerupController') ? html`<button class="qz-btn is-large export-aside" aria-haspopup="menu" @click=${showPowerups(exports)}>Power-ups</button>` : nothing}
    ${exportType === 'pdf' && !exports.isWholeBoard ? button('Open page only', () => exports.exportPDFText(), 'export-aside') : nothing}
    ${close}${button(label, () => exports.exportList(), 'is-main')}`;
}

/** The power-ups that make something else of the pictures. */
const powerups = { mockupgenerator: 'Mockup generator', annotateexport: 'Annotate export', visualizehotspots: 'Visualize hotspots ' };

/**
 * Called while rendering, it returns the click handler. The button is taken from the event before
 * the await, because the browser clears currentTarget once the event has been dispatched.
 */
const showPowerups =
  ({ editor, dialog }: ExportController) =>
  async ({ currentTarget: button }: Event) => {
    const items = await powerupItems(editor, powerups, () => dialog?.close());
    openMenu(button as HTMLElement, items);
  };

/**
 * Lit calls press with the click event. Callers therefore wrap controller methods in an arrow:
 * passed bare, exportComponentAsImage would get the event as its first argument and lose its this.
 */
const button = (label: string, press: () => unknown, kind = '') =>
  html`<button class="qz-btn is-large ${kind}" @click=${press}>${label}</button>`;

function addScreen(exports: ExportController): unknown {
  const { images, imagetreeview: tree, exportType } = exports;
  // Two entries suffice to tell one page from several. Several, or a folder, read 'Add selected',
  // and addChosenPages sends them to addSelectedPagesHandler. With nothing selected the label
  // stays 'Add page', and the click ends in an alert.
  const [item, other] = tree?.selected ?? [];
  // The list is keyed by id, which repeat needs to be unique; addPage sees to that by refusing a
  // page that is already listed.
  const entry = ({ id, name }: QZ_PageExport, index: number) =>
    html`<li class="qz-line">
      <span class="qz-quiet">${index + 1}</span><span class="qz-grow qz-clip">${name}</span>
      ${toolButton(`Remove ${name}`, 'x', () => exports.removePageImageClick(id))}
    </li>`;
  // With a single page there is nothing to choose, so the tree and the list are left out and only
  // the options remain.
  if (exports.isWholeBoard) {
    return html`<div class="export-options" id="qzExportImageAddScreen">
      <p class="qz-quiet">${formats[exportType].boardNote}</p>
      ${options(exports)}
    </div>`;
  }
  return html`<div class="export-add" id="qzExportImageAddScreen">
    <p class="qz-quiet">${formats[exportType].note}</p>
    <section>
      <header class="qz-line">
        <h3 class="qz-heading qz-grow">Pages</h3>
        <button class="qz-btn" @click=${() => exports.addChosenPages()}>${other || item?.page.folder ? 'Add selected' : 'Add page'}</button>
        <button class="qz-btn" @click=${() => exports.addAllPagesHandler()}>Add all</button>
      </header>
      <div class="export-box">${tree?.element}</div>
    </section>
    <section>
      <header class="qz-line">
        <h3 class="qz-heading qz-grow" aria-live="polite">To export: ${counted(images.length, 'page')}</h3>
        <button class="qz-btn is-plain" ?hidden=${images.length < 2} @click=${() => exports.listPageExport([])}>Remove all</button>
      </header>
      <div class="export-box">
        ${
          images.length > 0
            ? html`<ul class="qz-scroll" id="qzExportedImageList" aria-label="To export">${repeat(images, ({ id }) => id, entry)}</ul>`
            : html`<p class="qz-quiet">Add pages or folders from the left.</p>`
        }
      </div>
    </section>
    <div class="export-options">${options(exports)}</div>
  </div>`;
}

function options(exports: ExportController): unknown {
  const { exportType, include2x, includeCallout, restrictSize, paper, offersComments } = exports;
  // Goes through toggle2xExport instead of option, since that can refuse: with an open page 5001
  // wide, include2x stays false.
  if (exportType === 'images') {
    return checkBox('Double size (2x)', { value: include2x, write: (isOn) => exports.toggle2xExport(isOn) }, { id: 'qzInclude2x' });
  }
  if (exportType === 'interactivepdf') return checkBox('Highlight links', option(exports, 'showHighlights'));
  if (exportType !== 'pdf') return nothing;
  // Matches isOnPaper in exportList, which drops the paper once comments or callouts are included.
  // includeFeedback counts only while comments are offered, so a leftover true doesn't hide the
  // box.
  const offersPaper = !(offersComments && exports.includeFeedback) && !includeCallout;
  // Copies the paper and replaces one field, so going from A4 to A3 keeps landscape.
  const changePaper = (change: object) => assign(exports, { paper: { ...paper, ...change } });
  return [
    offersComments ? checkBox('Include comments', option(exports, 'includeFeedback')) : nothing,
    checkBox('Include callouts', option(exports, 'includeCallout')),
    offersPaper
      ? checkBox('Fit to paper', { value: restrictSize, write: (isOn) => fitToPaper(exports, isOn) }, { id: 'qzExportPDFRestrictSize' })
      : nothing,
    offersPaper && restrictSize
      ? html`<div class="export-paper">
          ${dropDown('Paper size', { value: paper.size, write: (size) => changePaper({ size }) }, paperSizes)}
          ${choice('Orientation', { value: paper.orientation, write: (orientation) => changePaper({ orientation }) }, orientations)}
        </div>`
      : nothing,
  ];
}

/** A board that is wider than high lies across the paper, until somebody says otherwise. */
function fitToPaper(exports: ExportController, restrictSize: boolean): void {
  const { paper, isWholeBoard, listedPages } = exports;
  // Without a whole board both sizes are 0, and 0 > 0 leaves the orientation alone. A board of
  // 1600 by 900 turns to landscape, while a square one keeps what was set.
  const [board] = isWholeBoard ? listedPages : [];
  const { width, height } = board ? contentBox(board) : { width: 0, height: 0 };
  assign(exports, { restrictSize, paper: width > height ? { ...paper, orientation: 'landscape' } : paper });
}

function downloadScreen(exports: ExportController, { source, extension, name, links }: ExportResult, preview: string): unknown {
  // A string as source has no byte size to show. links is compared with undefined, not tested for
  // truth, so an interactive PDF without links still says so.
  const size = typeof source === 'string' ? '' : sizeText(source.size);
  return html`<div class="export-stage" id="qzExportImageDownloadScreen">
    ${preview ? html`<img class="export-preview" src=${preview} alt="Preview" />` : icon('circle-check', 'large')}
    <p role="status"><b>${exports.fileName(name)}.${extension}</b> is ready</p>
    <p class="qz-quiet">${size}${links === undefined ? nothing : html` · ${counted(links, 'link')}`}</p>
  </div>`;
}

/** The settings that are on or off. */
type Flag = { [Name in keyof ExportState]-?: ExportState[Name] extends boolean ? Name : never }[keyof ExportState];

/**
 * Binds a box to a controller field by name. Flag admits only boolean fields, so passing 'paper'
 * doesn't compile.
 */
const option = (exports: ExportController, name: Flag) => ({
  value: exports[name],
  write: (isOn: boolean) => assign(exports, { [name]: isOn }),
});

/**
 * Object.assign returns the controller itself, so the redraw comes after all the fields are
 * written. Without a dialog they are still set.
 */
const assign = (exports: ExportController, fields: object) => Object.assign(exports, fields).dialog?.redraw();
