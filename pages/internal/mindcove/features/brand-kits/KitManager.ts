/*
 * Decides what the tab for brand kits shows and carries out what its buttons ask for. An open form
 * comes before the kit in viewed, and with neither of them the list shows. The kits themselves are
 * held by the object passed in as kits, which is brought up to date after saving and deleting. The
 * target says whether a kit is applied or only picked. Applying runs under an abort controller, so
 * that a newer choice or closing the library can end it.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { quotedFamily, whenSheetReady } from '#common/fonts/local-fonts.ts';
import { icon } from '#common/icons.ts';
import { problemText } from '#common/problems.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { skeleton } from '#common/widgets/progress.ts';
import { confirm } from '#common/widgets/questions.ts';
import { type BrandKit, kitLogoOf, type LogoKind, logoKinds } from '#contract/brand-kits.ts';
import { matchesSearch } from '#contract/search.ts';
import type { OtherTab } from '#subjects/skills/SkillHost.ts';
import { brandCall } from './brand-call.ts';
import { KitForm } from './KitForm.ts';
import type { KitTarget } from './KitTarget.ts';
import type { QZ_BrandKits } from './QZ_BrandKits.ts';

/**
 * The form uses these names too. The Record type demands a name for each kind of logo.
 */
export const logoNames: Record<LogoKind, string> = { main: 'Main logo', dark: 'For dark backgrounds', icon: 'Icon' };

/** The kits in the skills library: their list, one of them, and the form that makes or changes it. It lives as long as the library. */
export class KitManager implements OtherTab {
  readonly label = 'Brand kits';
  readonly searchLabel = 'Search kits...';
  readonly isFirst: boolean;
  /**
   * What stands in the search field. The list is filtered by sought, which follows after a pause
   * in typing.
   */
  typed = '';
  private sought = '';
  private pause = 0;
  /**
   * Shown in place of the list, and only set when there are no loaded kits to show.
   */
  private problem = '';
  /**
   * Undefined until show is called, and redraw does nothing before that.
   */
  private library: { redraw(): void; close(): void } | undefined;
  /** The id of the kit that shows alone. */
  private viewed = '';
  form: KitForm | undefined;
  /** The kit whose logos are being brought into the project. */
  private applying: AbortController | undefined;
  /**
   * The kit whose button says that it is being applied. Empty when there is none.
   */
  private applyingId = '';

  constructor(
    readonly kits: QZ_BrandKits,
    readonly target: KitTarget,
    { isFirst = false, createsNew = false, viewed = '' }: { isFirst?: boolean; createsNew?: boolean; viewed?: string },
  ) {
    // Opening the library to make a kit or to see a certain one also puts this tab first.
    this.isFirst = isFirst || createsNew || viewed !== '';
    this.viewed = viewed;
    if (createsNew) this.form = new KitForm(this);
  }

  /** What is there shows at once, and what others have changed a little later. */
  show(library: { redraw(): void; close(): void }): void {
    this.library = library;
    this.typed = '';
    this.sought = '';
    this.problem = '';
    this.form?.focus();
    this.kits.load().then(this.redraw, (error) => {
      // When kits were loaded before, a failed refresh stays silent and the list that is there
      // remains.
      this.problem = this.kits.loaded ? '' : problemText(error);
      this.redraw();
    });
  }

  readonly redraw = (): void => this.library?.redraw();

  search(typed: string): void {
    // Each key press starts the pause anew, so the list is filtered only after 400 milliseconds
    // without typing. The redraw at the end shows the typed text at once.
    clearTimeout(this.pause);
    this.typed = typed;
    this.pause = window.setTimeout(() => {
      this.sought = typed.trim();
      this.redraw();
    }, 400);
    this.redraw();
  }

  get pane(): OtherTab['pane'] {
    // Looked up at each access, so a saved change shows, and a kit that is gone gives undefined,
    // which leads back to the list.
    const kit = this.kits.kitById(this.viewed);
    if (this.form) return this.form;
    return kit && { draw: () => this.paintView(kit), foot: () => this.viewFoot(kit) };
  }

  openView({ id }: BrandKit): void {
    this.viewed = id;
    this.redraw();
  }

  openForm(kit?: BrandKit): void {
    // The viewed kit is left as it is, so going back from the form returns to it.
    this.form = new KitForm(this, kit);
    this.redraw();
    this.form.focus();
  }

  /** The form gives way to what was there before it. */
  async back(): Promise<void> {
    const { form } = this;
    // The kit may have been saved while the user was asked.
    if (form?.isSaving || !(await this.mayLeave()) || this.form !== form) return;
    // One step at a time: the form closes first, and only without a form does the single kit give
    // way to the list.
    if (form) this.form = undefined;
    else this.viewed = '';
    this.redraw();
  }

  async mayLeave(): Promise<boolean> {
    // Without a form there is nothing to lose, and leaving is allowed.
    return (await this.form?.mayLeave()) ?? true;
  }

  loss(): string {
    return this.form?.isChanged ? 'Your brand kit is not saved.' : '';
  }

  /**
   * Gives the promise of putting the work aside, or a falsy value when nothing has changed.
   */
  aside(): unknown {
    return this.form?.isChanged && this.form.putAside();
  }

  /** A kit whose logos are only now being brought along is not applied after all, and one that is being saved answers no question. */
  closed(): void {
    clearTimeout(this.pause);
    this.form = undefined;
    // Ends the run that is under way, and applyFromModal then shows no message for it.
    this.applying?.abort();
  }

  saved(kit: BrandKit, form: KitForm): void {
    display_ActionIndicator('Brand kit saved');
    // The kit is kept even if its form has been closed meanwhile, because it is stored by now.
    this.kits.keepKit(kit);
    // Another form, or none, may be open by the time the answer comes, and that must not be
    // closed.
    if (this.form !== form) return;
    this.form = undefined;
    // Where the library was opened to pick a kit, a newly made one is picked at once. A changed
    // kit only returns to what lay under the form.
    if (form.isNew && this.target.pick) {
      this.target.pick(kit.id);
      this.library?.close();
    } else this.redraw();
  }

  async confirmDelete({ id, name }: BrandKit): Promise<void> {
    const detail = 'The team can no longer apply this kit. Logos already placed on boards stay as they are.';
    if (!(await confirm(`Delete ${name}?`, { action: 'Delete kit', detail, danger: true }))) return;
    try {
      await brandCall('delete', { id });
      display_ActionIndicator('Brand kit deleted');
      this.kits.dropKit(id);
    } catch (error) {
      display_ActionIndicator(problemText(error));
      // A colleague may have deleted it before.
      await this.kits.load().catch(() => {});
    }
    // The form closes only if the kit is really gone. After a failed deletion of a kit that still
    // exists, it stays open with what was entered.
    if (this.form?.kit?.id === id && !this.kits.kitById(id)) this.form = undefined;
    this.redraw();
  }

  async applyFromModal(kit: BrandKit): Promise<void> {
    // A target that only picks gets the id, and nothing is brought into the project here.
    if (this.target.pick) {
      this.target.pick(kit.id);
      this.library?.close();
      return;
    }
    // Only one kit is applied at a time, so a second press ends the run before it.
    this.applying?.abort();
    const applying = new AbortController();
    this.applying = applying;
    this.applyingId = kit.id;
    this.redraw();
    try {
      await this.kits.apply(kit, this.target, applying.signal, () => this.library?.close());
    } catch (error) {
      // A run that was ended on purpose is no problem to tell the user about.
      if (!applying.signal.aborted) display_ActionIndicator(problemText(error));
    }
    // Only the newest run clears the mark: if kit B is pressed while A is being applied, the end
    // of A must leave B marked as busy.
    if (this.applying === applying) this.applyingId = '';
    this.redraw();
  }

  // The list

  draw(): TemplateResult {
    const { kits, sought, problem } = this;
    const shown = kits.kits.filter(({ name }) => matchesSearch(name, sought));
    // A problem comes before the loading state, since after a failed first load the kits are still
    // not loaded and the skeleton would stay forever.
    const list = () => {
      if (problem) return emptyState(problem, { icon: 'wifi-off' });
      if (!kits.loaded) return skeleton();
      return shown.length > 0 ? html`<div class="skills-grid">${shown.map((kit) => this.card(kit))}</div>` : this.nobody();
    };
    return html`<div class="qz-scroll skills-list">${list()}</div>`;
  }

  foot(): unknown {
    const { kits } = this;
    // Before loading, it is not yet told whether there are kits.
    if (!kits.loaded) return nothing;
    const text = kits.kits.length > 0 ? 'AI follows the kit that you apply.' : '';
    return html`<span class="qz-grow qz-quiet skills-hint">${text}</span>
      ${kits.canManage ? html`<button class="qz-btn is-large" @click=${() => this.openForm()}>${icon('plus')}New brand kit</button>` : nothing}`;
  }

  private nobody(): TemplateResult {
    // A search without a result is told apart from a team without kits, whose text depends on
    // whether the user may add one.
    if (this.sought) return emptyState(`No kit is called “${this.sought}”`, { icon: 'search', text: 'Try another word.' });
    const text = this.kits.canManage
      ? 'Colours, logos, fonts and voice of your brand: AI follows them wherever you apply the kit.'
      : 'Who looks after your team can add its colours, logos, fonts and voice here.';
    return emptyState('Your team has no brand kits yet', { icon: 'palette', text });
  }

  private card(kit: BrandKit): TemplateResult {
    const { id, name, colors, headingFont, bodyFont, logos, canEdit } = kit;
    const logo = kitLogoOf(kit, 'main');
    const count = logos.length === 1 ? '1 logo' : `${logos.length} logos`;
    const fonts = [headingFont, bodyFont].filter(Boolean).join(', ');
    const more = ({ currentTarget }: Event) =>
      openMenu(currentTarget as HTMLElement, [
        { label: 'Edit', icon: 'pencil', run: () => this.openForm(kit) },
        'line',
        { label: 'Delete', icon: 'trash', danger: true, run: () => this.confirmDelete(kit) },
      ]);
    // Without a main logo the card shows the first letter. Spreading the name splits it by code
    // points, so an emoji at its start is not cut in half. At most six colours show as dots.
    return html`<article class="skill-card brand-card ${this.target.applied === id ? 'is-applied' : ''}" data-id=${id}>
      <button class="skill-apply" aria-label="Show ${name}" @click=${() => this.openView(kit)}></button>
      <span class="skill-icon">${logo ? html`<img src=${logo.url} alt="" />` : html`<b>${[...name][0]?.toUpperCase()}</b>`}</span>
      <span class="skill-words">
        <b class="qz-clip">${name}</b>
        <small class="qz-quiet">${[fonts, count].filter(Boolean).join(' · ')}</small>
        <span class="brand-dots">${colors.slice(0, 6).map(({ hex }) => html`<i class="qz-swatch" style="--color: ${hex}"></i>`)}</span>
      </span>
      <span class="brand-tools">
        ${canEdit ? html`<button class="qz-tool is-small" aria-label="More about ${name}" aria-haspopup="menu" @click=${more}>${icon('dots')}</button>` : nothing}
        ${this.applyButton(kit)}
      </span>
    </article>`;
  }

  // One kit

  private paintView(kit: BrandKit): TemplateResult {
    const { name, colors, headingFont, bodyFont, notes } = kit;
    const logo = (kind: LogoKind) => {
      // A kit need not have a logo of each kind, and an empty slot draws nothing.
      const { url } = kitLogoOf(kit, kind) ?? {};
      return url
        ? html`<figure class="brand-logo is-${kind}"><span><img src=${url} alt="" /></span><figcaption>${logoNames[kind]}</figcaption></figure>`
        : nothing;
    };
    const font = (label: string, family: string) => {
      if (!family) return nothing;
      // Not waited for: the name of the font shows at once, in the fallback until the font is
      // there.
      void whenSheetReady(family);
      return html`<div class="qz-label">${label}<span class="brand-font" style="font-family: ${quotedFamily(family)}, sans-serif">${family}</span></div>`;
    };
    // A colour without a name shows its hex in that place and not a second time below: the first
    // colour with only #3b82f6 reads "#3b82f6" and "Main colour".
    const color = ({ name, hex }: BrandKit['colors'][number], index: number) =>
      html`<li><i class="qz-swatch" style="--color: ${hex}"></i><span><b class="qz-clip">${name || hex}</b><small class="qz-quiet">${[name && hex, index === 0 && 'Main colour'].filter(Boolean).join(' · ')}</small></span></li>`;
    return html`${kitHead(name)}<div class="qz-scroll skills-form brand-view">
      ${kit.logos.length > 0 ? html`<div class="brand-logos">${logoKinds.map(logo)}</div>` : nothing}
      ${colors.length > 0 ? html`<ul class="brand-colors" aria-label="Colours">${colors.map(color)}</ul>` : nothing}
      ${headingFont || bodyFont ? html`<div class="qz-line">${font('Headings', headingFont)}${font('Texts', bodyFont)}</div>` : nothing}
      ${notes ? html`<div class="qz-label">Voice and rules<p class="brand-notes">${notes}</p></div>` : nothing}
    </div>`;
  }

  private viewFoot(kit: BrandKit): TemplateResult {
    // Drawn only for a kit that the user may edit, while going back and applying are there for
    // everyone.
    const own = html`<button class="qz-btn is-large" @click=${() => this.confirmDelete(kit)}>${icon('trash')}Delete</button>
      <button class="qz-btn is-large" @click=${() => this.openForm(kit)}>${icon('pencil')}Edit</button>`;
    return html`<button class="qz-btn is-large" @click=${() => this.back()}>Back to the kits</button><span class="qz-grow"></span>
      ${kit.canEdit ? own : nothing}${this.applyButton(kit, 'is-large is-main')}`;
  }

  /** Takes the kit off again where it is applied. */
  private applyButton(kit: BrandKit, look = ''): TemplateResult {
    const isApplied = this.target.applied === kit.id;
    const isBusy = this.applyingId === kit.id;
    const press = () => {
      // Applying redraws by itself, before and after its run, whereas removing needs the redraw
      // below.
      if (!isApplied) return void this.applyFromModal(kit);
      this.target.remove();
      this.redraw();
    };
    // An applied kit offers to be removed even while busy, so that label is chosen first, but the
    // button stays disabled until the run ends.
    return html`<button class="qz-btn ${look}" ?disabled=${isBusy} @click=${press}>${isApplied ? 'Remove' : isBusy ? 'Applying...' : 'Apply'}</button>`;
  }
}

/** The heading of the manager for brand kits. */
export const kitHead = (title: string): TemplateResult =>
  html`<header class="brand-head"><h3 class="qz-heading">${title}</h3><p class="qz-quiet">Everyone on your team can apply this kit, and AI follows it.</p></header>`;
