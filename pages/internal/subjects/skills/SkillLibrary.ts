import { inNextFrame } from '#common/utils/next-frame.ts';
import './skills.css';
import { html } from 'lit';
import { QZ_WireframeStoreManager } from '#common/managers.ts';
import { problemText } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { getCookie, setCookie } from '#common/utils/cookies.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { confirm, mayGiveUp } from '#common/widgets/questions.ts';
import type { SkillRecord } from '#contract/records/SkillRecord.ts';
import { type OutputType, type SkillCategory, type SkillTab, skillTabs } from '#contract/skills.ts';
import { folderNameOf, skillText } from './agent-skill.ts';
import { Drafting } from './Drafting.ts';
import { guide } from './guide.ts';
import { listFooter, listPane } from './list-pane.ts';
import { SkillForm } from './SkillForm.ts';
import type { OtherTab, Scope, SkillDraft, SkillHost } from './SkillHost.ts';
import { type ListedSkill, SkillTabListing } from './SkillTabListing.ts';
import { isOwn, loadOutputTypes, loadSkill, type Skill, takeSkill } from './skill.ts';

/** Opens the library for one pick, which it resolves to; nothing when the user leaves without. */
export const pickSkill = (host: SkillHost, scope?: Scope): Promise<Skill | undefined> => new SkillLibrary(host, scope).open();

type Pane = 'list' | 'form' | 'draft' | 'guide';

/** The library while it is open. What it was opened for ends with it. */
export class SkillLibrary {
  readonly listing: SkillTabListing;
  pane: Pane = 'list';
  /** The tab that is not about skills. */
  showsOther = false;
  /** The group that shows of the public library; without one, the groups themselves. */
  category: SkillCategory | 'all' | undefined;
  /** Whether the user looks after the public library. */
  isStaff = false;
  form: SkillForm;
  readonly drafting: Drafting;
  /** The folder that was saved for an agent, and how the user finds it. */
  private exported = { folder: '', savedAs: '' };
  types: Readonly<Record<string, OutputType>> = {};
  private dialog: Dialog<Skill> | undefined;
  /** The last card that was pressed: another may have its settings first. */
  private chosen = '';

  constructor(
    readonly host: SkillHost,
    readonly scope: Scope | undefined,
  ) {
    this.listing = new SkillTabListing(this.redraw, scope?.outputTypes ?? []);
    this.form = this.newForm();
    this.drafting = new Drafting(this);
  }

  open(): Promise<Skill | undefined> {
    const known = getCookie(this.host.tabCookie) as SkillTab;
    if (this.host.otherTab?.isFirst) this.showOther();
    else void this.showTab(skillTabs.includes(known) ? known : 'public');
    void QZ_WireframeStoreManager.isRecipeAdmin(QZ_UserSession.getUser())
      .then((isStaff) => {
        this.isStaff = isStaff === true;
        this.redraw();
      })
      .catch(() => {});
    void loadOutputTypes().then((types) => {
      this.types = types;
      this.redraw();
    });
    const result = openDialog<Skill>({
      title: 'Skills',
      width: 880,
      body: (dialog) => {
        this.dialog = dialog;
        return html`<div class="skills" @keydown=${this.leavePane}>${this.draw()}</div>`;
      },
      footer: () => html`<div class="skills-foot" @keydown=${this.leavePane}>${this.foot()}</div>`,
      mayLeave: (byEscape) => {
        // Nothing has the focus for a moment when one pane gives way to another.
        if (byEscape && this.hasPane) void (this.other ?? this).back();
        else return this.other?.mayLeave() ?? mayGiveUp(this.isWritten);
        return false;
      },
      loss: () => this.host.otherTab?.loss() || (this.isWritten ? 'Your skill is not saved.' : ''),
      aside: () => this.host.otherTab?.aside(),
    });
    void result.then(() => {
      this.drafting.stop();
      this.host.otherTab?.closed();
    });
    return result;
  }

  readonly redraw = (): void => this.dialog?.redraw();

  /** What shows in the place of skills. */
  get other(): OtherTab | undefined {
    return this.showsOther ? this.host.otherTab : undefined;
  }

  /** Whether something shows in the place of the list. */
  private get hasPane(): boolean {
    return this.other ? this.other.pane !== undefined : this.pane !== 'list';
  }

  showOther(): void {
    this.showsOther = true;
    this.host.otherTab?.show({ redraw: this.redraw, close: () => this.dialog?.close() });
    this.redraw();
  }

  get skillTab(): SkillTab {
    return this.listing.tab;
  }

  /** Groups stand for the public library until the user looks for something. */
  get showsCategories(): boolean {
    return this.skillTab === 'public' && !this.scope && !this.category && !this.listing.searchText;
  }

  showTab(tab: SkillTab): Promise<void> {
    setCookie(this.host.tabCookie, tab);
    this.showsOther = false;
    this.category = undefined;
    return this.listing.show(tab);
  }

  async openCategory(category?: SkillCategory | 'all'): Promise<void> {
    this.category = category;
    await this.listing.show('public', category === 'all' ? '' : category);
  }

  show(pane: Pane): void {
    if (pane !== 'draft') this.drafting.stop();
    this.pane = pane;
    this.redraw();
    inNextFrame(() => document.querySelector<HTMLElement>('.skills :is(#qzSkillName, #qzSkillGenPrompt)')?.focus());
  }

  /** Back to the list. */
  async back(): Promise<void> {
    if (await mayGiveUp(this.isWritten)) this.show('list');
  }

  private get isWritten(): boolean {
    return this.pane === 'form' && this.form.isChanged;
  }

  /** Applies a skill with its settings as they are now. */
  async choose(id: string): Promise<void> {
    this.chosen = id;
    const loaded = await this.load(id, 'Failed to load skill details');
    if (!loaded || this.chosen !== id || !this.dialog || this.dialog.lifetime.aborted) return;
    this.dialog.close(takeSkill(loaded, this.host));
  }

  /** A skill lies on the service, and its AI writes drafts: a project file has neither. */
  skillAuthoringBlocked(): boolean {
    if (qz_main.FILEMODE) display_ActionIndicator('Creating skills needs a cloud project');
    return qz_main.FILEMODE === true;
  }

  create(draft?: SkillDraft, outputType?: string): void {
    if (this.skillAuthoringBlocked()) return;
    this.form = this.newForm(outputType);
    if (draft) this.form.fill(draft);
    this.show('form');
  }

  async edit(id: string): Promise<void> {
    if (this.skillAuthoringBlocked()) return;
    const loaded = await this.load(id);
    if (!loaded || this.pane !== 'list') return;
    this.form = SkillForm.of(this, loaded);
    this.show('form');
  }

  async remove({ id, name }: ListedSkill): Promise<void> {
    const detail = 'Whoever has applied it keeps it until they remove it.';
    if (!(await confirm(`Delete the skill “${name}”?`, { action: 'Delete', detail, danger: true }))) return;
    try {
      const isDeleted = await QZ_WireframeStoreManager.deleteAIPromptBoxTemplate(id, QZ_UserSession.getUser());
      display_ActionIndicator(isDeleted === true ? 'Skill deleted' : 'Failed to delete skill');
      if (isDeleted !== true) return;
    } catch {
      display_ActionIndicator('Error deleting skill');
      return;
    }
    this.host.deleted?.(id);
    const cards = document.querySelectorAll(`.skills [data-id="${CSS.escape(id)}"]`);
    await Promise.all([...cards].map((card) => card.animate({ opacity: 0 }, 200).finished.catch(() => {})));
    this.listing.remove(id);
    this.redraw();
  }

  /** Saves a skill as a folder that coding agents read, and says where it belongs. */
  async export(id: string): Promise<void> {
    const loaded = await this.load(id, 'Failed to load skill details');
    if (!loaded) return;
    const folder = folderNameOf(loaded);
    try {
      const savedAs = await this.host.saveFolder(folder, skillText(loaded, this.types[loaded.settings.outputType ?? '']?.label));
      if (!savedAs) return;
      this.exported = { folder, savedAs };
    } catch (error) {
      display_ActionIndicator(problemText(error));
      return;
    }
    this.show('guide');
  }

  /** The form has been saved: a list that has the skill shows. */
  async saved({ approved, submitter }: SkillRecord, isNew: boolean): Promise<void> {
    this.show('list');
    const isElsewhere = this.skillTab === 'public' && isOwn(submitter) && (isNew || !approved);
    await (isElsewhere ? this.showTab('mine') : this.listing.restart());
  }

  private newForm(outputType = this.scope?.outputTypes[0] ?? this.host.usualOutput): SkillForm {
    return new SkillForm(this, outputType);
  }

  private async load(id: string, gone?: string) {
    return loadSkill(id, gone).catch((error: Error) => void display_ActionIndicator(error.message));
  }

  private draw(): unknown {
    if (this.other?.pane) return this.other.pane.draw();
    const panes: Record<Pane, () => unknown> = {
      list: () => listPane(this),
      form: () => this.form.draw(),
      draft: () => this.drafting.draw(),
      guide: () => guide(this.exported.folder, this.exported.savedAs),
    };
    return panes[this.pane]();
  }

  private foot(): unknown {
    const { other } = this;
    if (other) return other.pane ? other.pane.foot() : other.foot();
    if (this.pane === 'list') return listFooter(this);
    const own = { form: () => this.form.button(), draft: () => this.drafting.button(), guide: () => '' }[this.pane]();
    return html`<button class="qz-btn is-large" @click=${() => this.back()}>Back to the skills</button><span class="qz-grow"></span>${own}`;
  }

  /** Escape leaves the form, and only then the library. A field would take it for itself, and give up what is written in it. */
  private readonly leavePane = {
    capture: true,
    handleEvent: (event: KeyboardEvent): void => {
      if (event.key !== 'Escape' || !this.hasPane) return;
      event.preventDefault();
      event.stopPropagation();
      void (this.other ?? this).back();
    },
  };
}
