/*
 * Holds a brand kit while it is created or edited, and draws the form for it. The fields write
 * into values, colors and logos, and payload turns these into the one shape that is both compared
 * to find changes and sent when saving. A new kit can also be filled from a web site, which
 * touches only what is still empty and can be taken back. Saving waits for logo files that are
 * still being read and then hands the stored kit to the manager. Work that was put aside is taken
 * up by the next form for the same kit.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { fontField } from '#common/fonts/font-field.ts';
import { fetchWebFamilies } from '#common/fonts/web-fonts.ts';
import { icon } from '#common/icons.ts';
import { leaveWork, takeWork } from '#common/kept/typing.ts';
import { problemText } from '#common/problems.ts';
import { inNextFrame } from '#common/utils/next-frame.ts';
import { pickFiles } from '#common/utils/pick-files.ts';
import { colorBox, textArea, textField, toolButton } from '#common/widgets/controls.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import { sortable } from '#common/widgets/lists/sortable.ts';
import { busyLine } from '#common/widgets/progress.ts';
import type { KitBefore, SiteBrand } from '#contract/brand-kit-calls.ts';
import { type BrandColor, type BrandKit, kitLogoOf, type LogoKind, logoKinds, mostBrandColors } from '#contract/brand-kits.ts';
import { formProperty, typedFieldOf } from '#subjects/store/form.ts';
import { type BrandProblem, brandCall } from './brand-call.ts';
import { type KitManager, kitHead, logoNames } from './KitManager.ts';
import { cleanLogo, type FormLogo, logoTypes, readLogo } from './logo-file.ts';
import { fontsOfSite } from './site-fonts.ts';

const newColor = '#3b82f6';

type Logos = Partial<Record<LogoKind, FormLogo>>;

/** What a web site has put into empty fields. */
interface Filled {
  readonly texts: Partial<Record<'name' | 'notes', string>>;
  readonly colors: readonly BrandColor[];
  readonly logos: Logos;
}

/** A kit before it is saved. */
export class KitForm {
  readonly values = { name: '', notes: '', headingFont: '', bodyFont: '', site: '' };
  colors: BrandColor[] = [];
  logos: Logos = {};
  /** An existing kit is not read from a site. */
  siteState: 'none' | 'start' | 'reading' | 'filled' | 'failed';
  /** The name of the site as the user sees it. */
  private host = '';
  /**
   * Holds the very objects that were put into colors and logos, not copies, because clearSite
   * recognises them by identity.
   */
  private siteFilled: Filled = { texts: {}, colors: [], logos: {} };
  /**
   * The kit as it was when the form opened, sent along when an existing kit is saved.
   */
  private readonly before: KitBefore;
  /**
   * The payload at opening as text, which isChanged compares with the present one.
   */
  private readonly saved: string;
  private readonly problems: { name?: string; logos?: string; site?: string; form?: string } = {};
  isSaving = false;
  private isAsking = false;
  /** How many logos were chosen or removed, and which of these each one is: a file that is read more slowly comes too late. */
  private choices = 0;
  private readonly chosen: Partial<Record<LogoKind, number>> = {};
  /**
   * Settles when all logo files chosen so far are read. Saving waits for it.
   */
  private reading: Promise<unknown> = Promise.resolve();
  /**
   * Made once for each form, so trying again after a failed save sends the same id.
   */
  private readonly newid = crypto.randomUUID();

  constructor(
    private readonly manager: KitManager,
    readonly kit?: BrandKit,
  ) {
    this.siteState = kit ? 'none' : 'start';
    if (kit) {
      const { name, notes, headingFont, bodyFont, colors } = kit;
      Object.assign(this.values, { name, notes, headingFont, bodyFont });
      // Copied, because colours are added, moved and removed in place and the list of the given
      // kit must not change with them.
      this.colors = [...colors];
      for (const kind of logoKinds) this.logos[kind] = kitLogoOf(kit, kind);
    }
    // Taken only after the fields are filled from the kit, or an untouched form would count as
    // changed.
    const { id: _, logos, ...fields } = this.payload;
    this.before = { ...fields, logos: logos.flatMap((logo) => ('id' in logo ? logo : [])) };
    this.saved = JSON.stringify(this.payload);
    // Runs after the state for comparison is fixed, so work that is taken up again counts as
    // unsaved changes.
    void this.resume();
  }

  private async resume(): Promise<void> {
    // The values are split off because their object is written into and not replaced, while colors
    // and logos are simply set anew. Without values nothing was put aside, and the form stays as
    // it is.
    const { values, ...left } = (await takeWork<Pick<KitForm, 'values' | 'colors' | 'logos'>>(this.place)) ?? {};
    if (!values) return;
    Object.assign(this, left);
    Object.assign(this.values, values);
    this.manager.redraw();
  }

  /** Keeps what was filled in, for when the form is opened again. */
  putAside(): Promise<void> {
    const { place, values, colors, logos } = this;
    return leaveWork(place, { values, colors, logos });
  }

  /**
   * Forms for new kits share one place, as the id is empty there, while each existing kit has its
   * own.
   */
  private get place(): string {
    return `brand kit ${this.kit?.id ?? ''}`;
  }

  get isNew(): boolean {
    return !this.kit;
  }

  focus(): void {
    inNextFrame(() => document.querySelector<HTMLElement>('#qzBrandKitName')?.focus());
  }

  /**
   * Built anew at each access. Name and notes are trimmed, so a space at their end is no change.
   */
  get payload() {
    const { name, notes, headingFont, bodyFont } = this.values;
    // Gives a list of one logo or none, so that flatMap drops the empty slots. A logo that is
    // already stored is named by its id alone, and a new file is sent with its whole content.
    const logo = (kind: LogoKind) => {
      const kept = this.logos[kind];
      // The icon mark is left out for the other kinds: the main logo gets dark false, the icon
      // gets dark false and icon true.
      const marks = { dark: kind === 'dark', ...(kind === 'icon' && { icon: true }) };
      return kept ? [kept.id ? { id: kept.id, ...marks } : { name: kept.name, dataUrl: kept.url, ...marks }] : [];
    };
    return {
      id: this.kit?.id ?? '',
      name: name.trim(),
      colors: [...this.colors],
      headingFont,
      bodyFont,
      notes: notes.trim(),
      logos: logoKinds.flatMap(logo),
    };
  }

  async saveForm(): Promise<void> {
    const { manager, before, problems, newid } = this;
    // Setting undefined also takes away the messages of an earlier attempt.
    Object.assign(problems, { name: this.payload.name ? undefined : 'Give the kit a name.', form: undefined });
    // While this is set, the buttons in the foot are disabled and the manager does not go back.
    this.isSaving = !problems.name;
    manager.redraw();
    if (problems.name) return this.focus();
    try {
      // A logo chosen just before pressing save would otherwise be left out. The payload is built
      // after this wait, so it holds what was entered in the meantime too.
      await this.reading;
      const projectid = manager.kits.editor.projectObj?.id ?? '';
      const answer = await brandCall('save', { kit: this.payload, projectid, ...(this.kit ? { before } : { newid }) });
      manager.saved(answer.kit, this);
    } catch (error) {
      // A problem with the name is shown at its field, which gets the focus, and any other in the
      // foot. Only a passing one invites the user to try again.
      const { field, isPassing } = error as Partial<BrandProblem>;
      const text = problemText(error);
      if (field === 'name') {
        problems.name = text;
        this.focus();
      } else problems.form = isPassing ? `${text} Your changes are still here, so try again.` : text;
    }
    this.isSaving = false;
    manager.redraw();
  }

  /**
   * The order of the colours counts as well. The address of a web site is not part of the payload,
   * so typing one is no change.
   */
  get isChanged(): boolean {
    return JSON.stringify(this.payload) !== this.saved;
  }

  /** Asks once, however often the user wants to leave. */
  async mayLeave(): Promise<boolean> {
    if (!this.isChanged) return true;
    // The question is already open, so this further attempt to leave is refused without a second
    // dialog.
    if (this.isAsking) return false;
    this.isAsking = true;
    const isDiscarded = await openDialog<boolean>({
      title: 'Discard your changes?',
      isQuestion: true,
      width: 400,
      body: () => "What you entered in this kit won't be saved.",
      footer: (dialog) =>
        html`<button class="qz-btn is-large" @click=${() => dialog.close(true)}>Discard</button>
          <button class="qz-btn is-large is-main" autofocus @click=${() => dialog.close(false)}>Keep editing</button>`,
    });
    this.isAsking = false;
    // Only the button that discards gives true. Any other end of the dialog keeps the form.
    return isDiscarded === true;
  }

  // Drawing

  draw(): TemplateResult {
    const { values, problems, manager } = this;
    const field = <Name extends keyof typeof values>(name: Name) => typedFieldOf(values, name, manager.redraw);
    const font = (name: 'headingFont' | 'bodyFont', label: string) =>
      html`<div class="qz-label">${label}${fontField(label, field(name), { whenEmpty: 'Let AI choose' })}</div>`;
    return html`${kitHead(this.kit ? `Edit ${this.kit.name}` : 'New brand kit')}
      <div class="qz-scroll skills-form brand-form">
        ${this.siteBlock()}
        ${textField('Name', field('name'), { id: 'qzBrandKitName', maxLength: 100, ...(problems.name && { error: problems.name }) })}
        <div class="brand-part">Colours<ul class="brand-rows" ${sortable(this.moveColor, { handle: '.qz-grip' })}>${this.colors.map((color, index) => this.colorRow(color, index))}</ul>
          ${this.colors.length < mostBrandColors ? html`<button class="qz-btn" @click=${() => this.addColor()}>${icon('plus')}Add a colour</button>` : nothing}
        </div>
        <div class="brand-part">Logos<div class="brand-logos">${logoKinds.map((kind) => this.logoSlot(kind))}</div>
          ${problems.logos ? html`<p class="qz-error" role="alert">${problems.logos}</p>` : nothing}
        </div>
        <div class="qz-line">${font('headingFont', 'Font of headings')}${font('bodyFont', 'Font of texts')}</div>
        ${textArea('Voice and rules', field('notes'), { rows: 5, maxLength: 4000, placeholder: 'How your brand speaks, and what to do or to avoid' })}
      </div>`;
  }

  foot(): TemplateResult {
    const { kit, isSaving, manager, problems } = this;
    const text = kit ? 'Save changes' : 'Create kit';
    // The save button also checks isSaving when pressed, for a press that comes before it is drawn
    // as disabled.
    return html`<button class="qz-btn is-large" ?disabled=${isSaving} @click=${() => manager.back()}>Cancel</button>
      <span class="qz-grow skills-hint">${problems.form ? html`<span class="qz-error" role="alert">${problems.form}</span>` : nothing}</span>
      ${kit ? html`<button class="qz-btn is-large" ?disabled=${isSaving} @click=${() => manager.confirmDelete(kit)}>${icon('trash')}Delete</button>` : nothing}
      <button class="qz-btn is-large is-main" ?disabled=${isSaving} @click=${() => isSaving || this.saveForm()}>${isSaving ? 'Saving...' : text}</button>`;
  }

  /**
   * For changes that must show at once. Code that changes the state without this has to redraw by
   * itself.
   */
  private write(change: () => unknown): void {
    change();
    this.manager.redraw();
  }

  // Colours

  addColor(): void {
    // The button disappears at the limit, but the method can be called from elsewhere too.
    if (this.colors.length >= mostBrandColors) return;
    this.write(() => this.colors.push({ name: '', hex: newColor }));
    // The new row exists only after drawing. Its name gets the focus and then its swatch is
    // pressed.
    inNextFrame(() => {
      const row = document.querySelector('.brand-rows > :last-child');
      row?.querySelector<HTMLElement>('input')?.focus();
      row?.querySelector<HTMLElement>('.qz-swatch')?.click();
    });
  }

  /**
   * An arrow function, because it is handed to sortable as a value and still needs this form.
   */
  private readonly moveColor = (from: number, to: number) =>
    this.write(() => {
      // The inner splice runs first, so the target index counts in the list without the moved
      // colour: moving 0 to 2 in A, B, C leaves B, C and then gives B, C, A.
      this.colors.splice(to, 0, ...this.colors.splice(from, 1));
    });

  private colorRow({ name, hex }: BrandColor, index: number): TemplateResult {
    // Puts a new object in place of the old one, so a colour from a web site that the user has
    // touched is no longer recognised by clearSite and stays. The present entry is spread over the
    // drawn name and hex, so a part changed since the last drawing is not lost.
    const set = (part: Partial<BrandColor>) => Object.assign(this.colors, { [index]: { name, hex, ...this.colors[index], ...part } });
    const change = (part: Partial<BrandColor>) => this.write(() => set(part));
    const number = index + 1;
    // While a name is being typed, the preview sets it without a redraw. Only the final write
    // draws the form again.
    return html`<li class="qz-line">
      <span class="qz-grip">${icon('grip-vertical')}</span>
      ${textField(`Name of colour ${number}`, { value: name, write: (text) => change({ name: text }), preview: (text) => set({ name: text }) }, { isBare: true, maxLength: 60, placeholder: index === 0 ? 'Main colour' : 'Name' })}
      ${colorBox(`Colour ${number}`, { value: hex, write: (text) => change({ hex: text }), isOpaque: true })}
      ${toolButton(`Remove colour ${number}`, 'x', () => this.write(() => this.colors.splice(index, 1)))}
    </li>`;
  }

  // Logos

  /** A file belongs to the logo that it was chosen for, however long it takes to read. */
  async addLogoFiles(kind: LogoKind, files: readonly File[]): Promise<void> {
    this.problems.logos = undefined;
    const read = async (file: File) => {
      // The number is taken before the reading starts, so it follows the order of choosing and not
      // that of finishing. Of several files dropped together the last has the highest number and
      // wins.
      const choice = ++this.choices;
      try {
        this.setLogo(kind, choice, await readLogo(file));
      } catch (error) {
        // The logo that was there before stays when a file cannot be read.
        this.problems.logos = (error as Error).message;
      }
      this.manager.redraw();
    };
    // The earlier promise is included, so waiting for the newest one covers files of all slots. A
    // failed read is caught above and does not reject it.
    this.reading = Promise.all([this.reading, ...files.map(read)]);
    await this.reading;
  }

  private setLogo(kind: LogoKind, choice: number, logo?: FormLogo): void {
    // If file 2 is ready first, chosen becomes 2, and file 1 that comes later is dropped because 1
    // is less than 2.
    if (choice < (this.chosen[kind] ?? 0)) return;
    this.chosen[kind] = choice;
    this.logos[kind] = logo;
  }

  private logoSlot(kind: LogoKind): TemplateResult {
    const logo = this.logos[kind];
    const choose = async () => this.addLogoFiles(kind, await pickFiles({ accept: logoTypes.join() }));
    // Removing takes a number as well, so a file that is still being read cannot bring the logo
    // back.
    const remove = () => this.write(() => this.setLogo(kind, ++this.choices));
    const drop = (event: DragEvent) => {
      // Without this the browser would open the dropped file itself.
      event.preventDefault();
      void this.addLogoFiles(kind, [...(event.dataTransfer?.files ?? [])]);
    };
    // Cancelling dragover is what allows a drop on this element.
    return html`<figure class="brand-logo is-${kind}" @dragover=${(event: Event) => event.preventDefault()} @drop=${drop}>
      <button aria-label="${logo ? 'Replace' : 'Choose'}: ${logoNames[kind]}" @click=${choose}>${logo ? html`<img src=${logo.url} alt="" />` : icon('upload', 'large')}</button>
      <figcaption><span class="qz-clip">${logo?.name ?? logoNames[kind]}</span>${logo ? toolButton(`Remove: ${logoNames[kind]}`, 'x', remove) : nothing}</figcaption>
    </figure>`;
  }

  // A web site

  private siteBlock(): unknown {
    const { siteState, host, problems, values } = this;
    if (siteState === 'reading') return html`<div class="brand-site">${busyLine(`Reading ${host}`)}</div>`;
    if (siteState === 'filled')
      return html`<div class="brand-site"><span class="qz-grow">Filled from ${host}. Correct what is not right.</span>
        <button class="qz-btn" @click=${() => this.write(() => this.clearSite())}>Clear</button></div>`;
    // The offer goes away once the kit has a main logo or a colour. After a failed read it stays,
    // with the problem below it.
    const isOffered = siteState !== 'none' && !this.logos.main && this.colors.length === 0;
    const press = (event: KeyboardEvent) => {
      if (event.key !== 'Enter') return;
      // Enter would also press the button that saves.
      event.preventDefault();
      // Taken straight from the input, so that the read starts with what stands there at this
      // moment.
      values.site = (event.target as HTMLInputElement).value;
      void this.readSite();
    };
    return html`${
      isOffered
        ? html`<div class="brand-site" @keydown=${press}>
          ${textField('Begin with your web site', formProperty(values, 'site'), { placeholder: 'example.com', id: 'qzBrandKitSite' })}
          <button class="qz-btn is-large" @click=${() => this.readSite()}>Read the site</button>
        </div>`
        : nothing
    }
      ${siteState === 'failed' ? html`<p class="qz-error" role="alert">${problems.site}</p>` : nothing}`;
  }

  async readSite(): Promise<void> {
    const url = this.values.site.trim();
    if (!url || this.siteState === 'reading') return;
    this.host = url.replace(/^https?:\/\//i, '').replace(/\/$/, '');
    this.write(() => {
      this.siteState = 'reading';
    });
    try {
      // The state changes to filled only when texts, colours and logos are in place. A failure of
      // the call leads to the failed state with its message.
      await this.fillFromSite(await brandCall('fromsite', { url }));
      this.siteState = 'filled';
    } catch (error) {
      this.problems.site = problemText(error);
      this.siteState = 'failed';
    }
    this.manager.redraw();
  }

  /** What the user has entered meanwhile stays. */
  private async fillFromSite({ name, voice, colors, fonts, logo, logoDark, logoIcon }: SiteBrand): Promise<void> {
    const { values } = this;
    const given = { main: logo, dark: logoDark, icon: logoIcon };
    // A logo that cannot be prepared becomes undefined, so the rest of what the site gave is still
    // used.
    const read = await Promise.all(
      logoKinds.map(async (kind) => [kind, given[kind] && (await cleanLogo(given[kind]).catch(() => undefined))] as const),
    );
    // Looked at only after the wait, so a logo that the user has set meanwhile is kept. The number
    // of the slot is not touched, so a file still being read replaces the logo of the site.
    const logos = Object.fromEntries(read.filter(([kind, found]) => found && !this.logos[kind])) as Logos;
    const texts = { ...(name && !values.name.trim() && { name }), ...(voice && !values.notes.trim() && { notes: voice }) };
    // Colours are taken all or none: a single one entered by the user keeps out those of the site.
    const added = this.colors.length === 0 ? colors.slice(0, mostBrandColors).map((hex) => ({ name: '', hex })) : [];
    this.siteFilled = { texts, colors: added, logos };
    Object.assign(values, texts);
    Object.assign(this.logos, logos);
    this.colors.push(...added);
    // Not waited for, so the form shows as filled while the fonts are still being looked up.
    void this.takeFonts(fonts);
  }

  private async takeFonts(names: readonly string[]): Promise<void> {
    // Without the directory the fonts are matched against an empty list, and the form shows no
    // problem.
    const directory = await fetchWebFamilies().catch(() => []);
    // The first font is for texts and the second for headings. If there is only one, it serves for
    // both.
    const [first, second = first] = fontsOfSite(
      names,
      directory.map(({ family }) => family),
    );
    // A font that the user has chosen by now is left alone.
    if (first) this.values.bodyFont ||= first;
    if (second) this.values.headingFont ||= second;
    this.manager.redraw();
  }

  /** Takes back what the site gave, as far as it is still that. */
  clearSite(): void {
    const { values, siteFilled } = this;
    // A text that the user has changed differs from what the site gave and stays. Where the site
    // gave none, undefined equals no text, so nothing is emptied.
    for (const name of ['name', 'notes'] as const) if (siteFilled.texts[name] === values[name]) values[name] = '';
    for (const kind of logoKinds) if (siteFilled.logos[kind] && this.logos[kind] === siteFilled.logos[kind]) this.logos[kind] = undefined;
    // Compares objects, not hex values, so a colour that the user added with the same hex stays.
    this.colors = this.colors.filter((color) => !siteFilled.colors.includes(color));
    this.siteState = 'start';
  }
}
