/*
 * Shows a popover in which a font is picked, and builds the short menu that leads to it. The open
 * tab, the fonts and the web directory belong to the `FontController`; the panel itself keeps the
 * search text, the progress of an upload and the messages. A change sets one of these and then
 * calls `renderNow`, which draws the frame with lit and hands the filtered fonts to the
 * `LongList`. `open` has to come first, because without its list nothing is drawn. The choice goes
 * back through the callback `take`.
 */
import { matchesSearch } from '#contract/search.ts';
import './fonts.css';
import { html, nothing, render, type TemplateResult } from 'lit';
import { fontSample } from '#common/fonts/font-sample.ts';
import { defaultFont, type FontChoice, fontFamilyOf, listedFonts, whenSheetReady } from '#common/fonts/local-fonts.ts';
import { icon } from '#common/icons.ts';
import { problemText } from '#common/problems.ts';
import { pickFiles } from '#common/utils/pick-files.ts';
import { searchField } from '#common/widgets/controls.ts';
import { LongList } from '#common/widgets/lists/long-list.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { closePopover, openPopover } from '#common/widgets/popover.ts';
import { busyLine, skeleton } from '#common/widgets/progress.ts';
import { alert } from '#common/widgets/questions.ts';
import { tabs } from '#common/widgets/tabs.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { type FontTab, fontTabs } from './collection.ts';
import type { ChosenFont, FontController } from './FontController.ts';

/**
 * Vite fills this in at build time. The default address counts only where the variable is
 * undefined, so an empty one stays empty.
 */
const explorer: string = import.meta.env.VITE_FONT_EXPLORER_URL ?? 'https://fonts.google.com/';

/**
 * Built-in and uploaded fonts look alike in this form; `customFonts` of the controller tells them
 * apart.
 */
const local = (fontType: string): ChosenFont => ({ fontType, isGoogleFontUsed: false });

/** The fonts in use, the built-in and uploaded ones, and those of the web, each in its own face. It lives while it is open. */
export class FontPanel {
  private readonly element = Object.assign(document.createElement('div'), {
    className: 'qz-popover fonts',
    role: 'dialog',
    ariaLabel: 'Fonts',
  });
  private anchor: HTMLElement | undefined;
  private list: LongList<ChosenFont> | undefined;
  private search = '';
  private directoryProblem = '';
  /**
   * While this has text, the progress line stands in place of the buttons, so no second upload can
   * be started from the panel.
   */
  private uploading = '';
  private refusals: string[] = [];

  constructor(
    private readonly fonts: FontController,
    private readonly current: string | undefined,
    private readonly take: (font: ChosenFont) => void,
  ) {}

  /**
   * Without a lifetime from the popover nothing is set up. The list and the key listener are both
   * tied to it, because the element outlasts one opening and would otherwise gather listeners.
   */
  open(anchor: HTMLElement, tab?: FontTab): void {
    const lifetime = openPopover(anchor, this.element);
    if (!lifetime) return;
    this.anchor = anchor;
    // The key takes in the flag as well as the name: a web font and a local one may both be called
    // Lora, and are still two rows.
    this.list = new LongList({ label: 'Fonts', item: (font) => this.row(font), key: (font) => JSON.stringify(font) }, lifetime);
    this.element.addEventListener('keydown', (event) => this.useKey(event), { signal: lifetime });
    // The tab of the fonts in use is never the first: a panel that was closed there opens on those of the web.
    this.showTab(tab ?? (this.fonts.currentFontType === 'BuiltIn' ? 'BuiltIn' : 'Google'));
    // The tab of the fonts in use has no search field, so there the focus goes to the selected
    // tab.
    (this.element.querySelector('input') ?? this.element.querySelector<HTMLElement>('[aria-selected=true]'))?.focus();
  }

  /**
   * Uploads and the directory may finish after the popover has closed; the check for a connected
   * element makes such late calls do nothing.
   */
  renderNow(): void {
    const { list, fonts } = this;
    if (!list || !this.element.isConnected) return;
    const tab = fonts.currentFontType;
    const { shown } = this;
    const find = (search: string) => {
      this.search = search;
      this.renderNow();
      // A new search gives other rows, so the scroll box around the list goes back to its top.
      list.element.parentElement?.scrollTo({ top: 0 });
    };
    const content = html`${tab === 'Used' ? nothing : searchField('Search fonts', { value: this.search, write: find })}
      <div class="qz-scroll">${shown?.length ? nothing : this.note(shown)}${list.element}</div>`;
    const restore = html`<button class="qz-btn" @click=${() => this.choose(local(defaultFont))}>Restore default</button>`;
    render(
      html`${tabs('Where the fonts come from', { value: tab, write: (name) => this.showTab(name) }, fontTabs, content)}
        ${this.refusals.map((text) => html`<p class="qz-error" role="alert">${text}</p>`)}
        ${tab === 'Google' ? explorerLink() : nothing}
        <div class="qz-line">${this.uploading ? busyLine(this.uploading) : [restore, this.uploadButton()]}</div>`,
      this.element,
    );
    list.items = shown ?? [];
  }

  /**
   * Undefined means that the directory has not come yet, an empty array that no font matches.
   * `note` relies on the difference.
   */
  private get shown(): ChosenFont[] | undefined {
    return this.listed(this.fonts.currentFontType)?.filter((font) => matchesSearch(fontFamilyOf(font), this.search));
  }

  /** Enter in the search field takes the first that it has found, and the arrow goes down to the list. */
  private useKey(event: KeyboardEvent): void {
    const { key, target } = event;
    // A blank search finds nothing here, so Enter in an empty field does not pick the first font
    // of the tab.
    const [first] = this.search.trim() ? (this.shown ?? []) : [];
    // Keys pressed on a row or a tab are left alone: there Enter keeps its usual click.
    if (!(target instanceof HTMLInputElement) || !(key === 'ArrowDown' || (key === 'Enter' && first))) return;
    event.preventDefault();
    if (key === 'Enter' && first) this.choose(first);
    else this.list?.element.querySelector('button')?.focus();
  }

  private listed(tab: FontTab): ChosenFont[] | undefined {
    const { used, customFonts, directory } = this.fonts;
    if (tab === 'Google') return directory?.map(({ family }) => ({ fontType: family, isGoogleFontUsed: true }));
    return tab === 'Used' ? used : [...listedFonts, ...customFonts.keys()].map(local);
  }

  /**
   * The controller has to take the tab before the drawing, which reads it from there. The
   * directory is fetched only when the web tab is shown and it is not there yet.
   */
  private showTab(tab: FontTab): void {
    this.fonts.showTab(tab);
    this.directoryProblem = '';
    // The search has no field on this tab, so text left in it would filter the list with nothing
    // to show why.
    if (tab === 'Used') this.search = '';
    this.renderNow();
    if (tab !== 'Google' || this.fonts.directory) return;
    const fail = (error: unknown) => {
      this.directoryProblem = problemText(error);
    };
    // The failure is caught before the last step, so the panel is drawn again either way: with the
    // fonts, or with the problem and a button to try again.
    void this.fonts
      .fetchDirectory()
      .catch(fail)
      .then(() => this.renderNow());
  }

  /**
   * Stands where the rows would be: a search without result, a directory still on its way, or one
   * that failed. Trying again goes through `showTab`, which clears the problem and so brings the
   * skeleton back.
   */
  private note(shown: readonly ChosenFont[] | undefined): unknown {
    if (shown) return html`<p class="qz-quiet">No font has this name.</p>`;
    if (!this.directoryProblem) return skeleton();
    return html`<p class="qz-quiet">${this.directoryProblem}</p><button class="qz-btn" @click=${() => this.showTab('Google')}>Try again</button>`;
  }

  private row(font: ChosenFont): TemplateResult {
    const family = fontFamilyOf(font);
    // A web font that shares its name with an uploaded one gets no button to delete it.
    const canDelete = !font.isGoogleFontUsed && this.fonts.customFonts.has(family);
    const remove = () => this.fonts.deleteCustomFontHandler(family);
    return html`<div class="fonts-row">
      <button class="qz-row" aria-current=${font.fontType === this.current ? 'page' : nothing} @click=${() => this.choose(font)}>
        ${fontSample(family)}
      </button>
      ${canDelete ? html`<button class="qz-tool" aria-label="Delete ${family}" @click=${remove}>${icon('trash')}</button>` : nothing}
    </div>`;
  }

  private choose(font: ChosenFont): void {
    // The popover closes before the font is handed over, so `take` runs with the panel already
    // gone.
    if (this.anchor) closePopover(this.anchor);
    this.take(font);
  }

  private uploadButton(): unknown {
    const choose = async () => {
      const files = await pickFiles({ accept: '.ttf,.otf,.woff,.woff2', multiple: true });
      if (files.length > 0) await this.upload(files);
    };
    return html`<button class="qz-btn" @click=${choose}>${icon('upload')}Upload font</button>`;
  }

  /** One after another; one that is refused does not hold up the others. */
  private async upload(files: readonly File[]): Promise<void> {
    this.refusals = [];
    this.search = '';
    for (const [index, file] of files.entries()) {
      this.uploading = `Uploading font ${index + 1} of ${files.length}`;
      // Drawing the built-in tab before each file shows the new count, such as "Uploading font 2
      // of 3", and the uploads that are already listed.
      this.showTab('BuiltIn');
      await this.fonts.upload(file).catch((error) => this.refusals.push(`${file.name}: ${problemText(error)}`));
    }
    this.uploading = '';
    this.renderNow();
    // The refusals are normally drawn in the panel. If it was closed in the meantime, they are
    // told in an alert instead.
    if (!this.element.isConnected && this.refusals.length > 0)
      void alert('Not all fonts were uploaded', { detail: this.refusals.join(' ') });
  }
}

/** The two fonts that wireframes mostly have, then the others in use. */
export function openFontMenu(fonts: FontController, anchor: HTMLElement, targets: readonly QZ_Component[]): void {
  const entry = (font: ChosenFont, label = fontFamilyOf(font)) => {
    void whenSheetReady(fontFamilyOf(font));
    // With several targets the mark needs all of them to agree: of two texts, one Regular and one
    // Sketchy, neither entry is checked.
    const checked = targets.every((target) => (target as FontChoice).fontType === font.fontType);
    return { label, font: fontFamilyOf(font), checked, run: () => fonts.applyFont(font, targets) };
  };
  const sketchy = 'architectsdaughter';
  openMenu(anchor, [
    entry(local(defaultFont), 'Regular'),
    entry(local(sketchy), 'Sketchy'),
    ...fonts.used.filter(({ fontType }) => fontType !== defaultFont && fontType !== sketchy).map((font) => entry(font)),
    'line',
    { label: 'More fonts', run: () => fonts.openPanel(anchor, targets) },
  ]);
}

const explorerLink = () =>
  qz_main.OFFLINE
    ? html`<p class="qz-error">Google fonts require active internet connection</p>`
    : html`<a class="qz-line" href=${explorer} target="_blank" rel="noopener noreferrer">${icon('external-link')}Google Font Explorer</a>`;
