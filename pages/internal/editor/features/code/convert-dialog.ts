/*
 * Asks how code is to be written, in one dialog for selected components and in another for a whole
 * page. Both share the framework and version fields of `Choice` and the same footer. The framework
 * is kept in the build controller and so outlives the dialog, while the version and the name last
 * only as long as it is open. Each function promises the options, or undefined if the dialog is
 * closed without confirming.
 */
import { html, nothing } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { alert } from '#common/widgets/questions.ts';
import { type CodeType, convertTypes } from '#contract/code-types.ts';
import { cutText } from '#contract/cut-text.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { TreeChoice } from '../../window/TreeChoice.ts';
import type { BuildController } from './BuildController.ts';

/** The options of a conversion to code: type, version and file name. */
export interface Conversion {
  readonly type: CodeType;
  /**
   * Null for a type that lists no versions.
   */
  readonly version: string | null;
  /**
   * Trimmed, cut to the longest length and never empty.
   */
  readonly filename: string;
}

/**
 * Limits what can be typed and also cuts the finished name, since the name of a page does not pass
 * through the field.
 */
const longestName = 100;

const icons: Readonly<Record<string, IconName>> = {
  ct_tailwind: 'brand-tailwind',
  ct_bootstrap: 'brand-bootstrap',
  ct_react: 'brand-react',
  ct_flutter_sdk: 'brand-flutter',
  ct_ios_sdk: 'brand-apple',
  ct_ipados_sdk: 'brand-apple',
  ct_macos_sdk: 'brand-apple',
  ct_android_sdk: 'brand-android',
  ct_windows_sdk: 'brand-windows',
};
/**
 * A type without an entry in the table gets the general code icon.
 */
export const iconOfType = ({ id }: CodeType): IconName => icons[id] ?? 'code';

/** Chooses a framework, and its version where that makes a difference. */
class Choice {
  version: string | null;

  constructor(private readonly build: BuildController) {
    // Each dialog starts at the first version listed, whatever was chosen in the one before.
    this.version = build.convertType.versions?.[0] ?? null;
  }

  get type(): CodeType {
    // Read from the controller each time, so the drawing after a choice already shows the new
    // type.
    return this.build.convertType;
  }

  draw(redraw: () => void): unknown {
    const { type } = this;
    const choose = (chosen: CodeType) => {
      this.build.selectedConvertType = chosen;
      // Has to change along with the type: the version chosen before need not be among those of
      // the new one.
      this.version = chosen.versions?.[0] ?? null;
      redraw();
    };
    const open = ({ currentTarget }: Event) => {
      const items = convertTypes.map((each) => ({
        label: each.name,
        icon: iconOfType(each),
        run: () => choose(each),
        ...(each.preview && { hint: 'With a live preview' }),
      }));
      openMenu(currentTarget as HTMLElement, items, { search: 'Search frameworks' });
    };
    const labelOf = (version: string) => (version === 'Latest' ? 'Latest version' : `Version: ${version}`);
    const setVersion = ({ currentTarget }: Event) => {
      // Needs no redraw, as the select already shows what was picked.
      this.version = (currentTarget as HTMLSelectElement).value;
    };
    return html`<div class="qz-label">
        Convert to
        <button class="qz-field" aria-haspopup="menu" aria-label="Framework: ${type.name}" @click=${open}>
          ${icon(iconOfType(type))}<span class="qz-grow qz-clip">${type.name}</span>${type.preview ? html`<span class="qz-tag">${icon('eye')}Preview</span>` : nothing}${icon('chevron-down')}
        </button>
      </div>
      ${
        type.versions?.length
          ? html`<label class="qz-label">
              Version
              <select class="qz-select" .value=${this.version} @change=${setVersion}>
                ${type.versions.map((version) => html`<option value=${version} ?selected=${version === this.version}>${labelOf(version)}</option>`)}
              </select>
            </label>`
          : nothing
      }`;
  }
}

/**
 * The main button leaves closing to `confirm`, so a choice that is not complete can keep the
 * dialog open.
 */
const footer = <Result>(dialog: Dialog<Result>, confirm: () => unknown) =>
  html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
    <button class="qz-btn is-large is-main" @click=${confirm}>Write the code</button>`;

/** How many components make a large selection. */
const manySelected = 50;

const onlyOne = 'Only one component (non-group) is selected. Please review your selection before generating code.';
const largeNote = 'Note: Exporting a large selection may use more AI credits. To save, export only required parts.';

/** Asks how to convert the selected components to code, and for their name. */
export function convertComponents(build: BuildController, count: number): Promise<Conversion | undefined> {
  const choice = new Choice(build);
  let name = '';
  const type = ({ currentTarget }: Event) => {
    // Kept here and not written back into the field. A redraw after another framework is chosen
    // leaves the typed text alone.
    name = (currentTarget as HTMLInputElement).value;
  };
  return openDialog<Conversion>({
    title: 'Export code',
    width: 420,
    // The note on a single component shows for exactly 1, the one on size from 51 upwards. For 2
    // to 50 there is neither.
    body: (dialog) => html`<div class="build-choice">${choice.draw(() => dialog.redraw())}
      <label class="qz-label">
        Name of the code file
        <input class="qz-field" autofocus maxlength=${longestName} placeholder="Code file" @input=${type} />
      </label>
      ${count === 1 ? html`<p class="qz-quiet" role="note">${onlyOne} To have more in it, cancel, and drag a frame around all that belongs together.</p>` : nothing}
      ${count > manySelected ? html`<p class="qz-quiet" role="note">${largeNote}</p>` : nothing}</div>`,
    footer: (dialog) =>
      footer(dialog, () => {
        // "  Cart  " becomes "Cart", and a field left empty or filled with blanks gives "Code
        // file".
        const filename = cutText(name.trim(), longestName) || 'Code file';
        dialog.close({ type: choice.type, version: choice.version, filename });
      }),
  });
}

/** Asks how to convert a page to code. The file is named after the page. */
export function convertPage(build: BuildController): Promise<(Conversion & { readonly page: QZ_Page }) | undefined> {
  const choice = new Choice(build);
  const pages = new TreeChoice('Pages', QZ_PagePool.getMap(), build.editor.page?.eid);
  return openDialog<Conversion & { page: QZ_Page }>({
    title: 'Code of a page',
    width: 420,
    body: (dialog) => html`<div class="build-choice">${pages.content('Search pages')}
      ${choice.draw(() => dialog.redraw())}
      <p class="qz-quiet" role="note">Note: Exporting full page may use more AI credits. To save, export only selected parts.</p></div>`,
    footer: (dialog) =>
      footer(dialog, () => {
        // The page is checked when the button is pressed. Without one, or with a folder, a message
        // is shown and the dialog stays open for another choice.
        const page = pages.chosen?.page;
        if (!page) return void alert('Select a page');
        if (page.folder) return void alert('Folder is not allowed. Select a page.');
        const filename = cutText(page.pageName.trim(), longestName) || 'Code file';
        return dialog.close({ type: choice.type, version: choice.version, filename, page });
      }),
  });
}
