/*
 * Runs a dialog that shows one pane at a time: shelves of stored personas, a wish from which the
 * AI drafts one, and a form to write or edit one. Picking a persona fetches its record anew and
 * sends it to the sidebar, into the component the dialog was opened for, or onto the board as a
 * new component. Moves between the panes of the open dialog go through `show`, which first stops
 * what the old pane was doing. Drafts and saves can outlast their pane, so both check after
 * waiting that the user is still there.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { problemText, tellProblem } from '#common/problems.ts';
import { AI_PROMPT_MAXLEN } from '#common/utils/ai.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { textArea, toolButton } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { confirm, mayGiveUp } from '#common/widgets/questions.ts';
import { type PersonaDraft, type PersonaRow, personaCategories, personaGone } from '#contract/personas.ts';
import { personaValues, type QZ_AIConceptBuilder_ID } from '#editor/components/workshop/persona/QZ_AIConceptBuilder_ID.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import { EditorNotices } from '#subjects/notices/EditorNotices.ts';
import { PersonaForm } from '#subjects/personas/PersonaForm.ts';
import { type ShelfSource, Shelves } from '#subjects/personas/Shelves.ts';
import { shelvesView } from '#subjects/personas/shelves-view.ts';
import { uploadSkillIcon } from '#subjects/skills/skill-icon.ts';
import { typedFieldOf } from '#subjects/store/form.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import type { QZ_ConceptBuilderSidebarController } from './QZ_ConceptBuilderSidebarController.ts';

/**
 * `Object.hasOwn` keeps inherited names out: a category called "constructor" would otherwise find
 * a function and yield no label. An unknown category is shown as it is.
 */
const categoryLabelFor = (category: string): string =>
  Object.hasOwn(personaCategories, category) ? personaCategories[category as keyof typeof personaCategories].label : category;

/**
 * Being async, it turns a missing connection into a rejected promise, so the callers that end in
 * `.catch(tellProblem)` handle that like a failed request.
 */
const call = async (data: object, calltype: string) => {
  if (!qz_main.rtc) throw new Error('There is no connection to the service.');
  return qz_main.rtc.conceptBuilderLibraryCall(data, calltype);
};

const source: ShelfSource = {
  async list({ shelf: tab, isForMatching, ...page }) {
    // The order of the spreads counts: `search` is empty unless the page brings its own, and
    // `matchFetch` is left out altogether unless asked for. So `{ shelf: 'team', isForMatching:
    // false }` becomes `{ tab: 'team', search: '' }`.
    const asked = { tab, search: '', ...page, ...(isForMatching && { matchFetch: true }) };
    return (await call(asked, 'list')).conceptBuilders ?? [];
  },
  // Holds both the key and its label; for an unknown category "x" that gives "x x".
  categoryText: (category) => `${category} ${categoryLabelFor(category)}`,
  categoryTitle: categoryLabelFor,
};

/** The library of personas for a board: one finds one there, or has one made for an idea. */
export class QZ_ConceptBuilderLibrary {
  /** The lists of personas, which stay as they are from one opening to the next. */
  private readonly shelves = new Shelves(() => {
    // While a persona is being edited, its fresh row from the lists is handed to the form. A form
    // for a new persona has no `edited`, so no row matches it.
    const saved = this.pane === 'form' && this.shelves.items.find(({ id }) => id === this.form?.edited?.id);
    if (saved) this.form?.follow(saved);
    this.dialog?.redraw();
  }, source);
  /**
   * Set when the dialog first draws its body and cleared once it has closed. It is also the mark
   * by which `open` refuses a second dialog.
   */
  private dialog: Dialog<void> | undefined;
  /** The component whose persona the picked one replaces; without it a new one comes onto the board. */
  private target: QZ_AIConceptBuilder_ID | undefined;
  private pane: 'shelves' | 'wish' | 'form' = 'shelves';
  /**
   * Kept outside the pane, so the text survives a failed draft, a change of pane and a closed
   * dialog.
   */
  private readonly wish = { prompt: '' };
  /**
   * Stays set after its pane is left, so having a form does not mean that it shows: check `pane`
   * as well.
   */
  private form: PersonaForm | undefined;
  /** The AI writes a draft. */
  private drafting: AbortController | undefined;
  private isSaving = false;
  private problem = '';

  constructor(
    private readonly editor: BoardController,
    private readonly sidebar: QZ_ConceptBuilderSidebarController,
  ) {
    // Without a connection at this moment the shelves do not follow the notices, and nothing here
    // makes up for it later.
    if (qz_main.rtc) this.shelves.follow(EditorNotices.ofWindow(editor.lifetime));
  }

  openFor(target: QZ_AIConceptBuilder_ID): Promise<void> {
    return this.open(target);
  }

  openForNewPlacement(): Promise<void> {
    return this.open();
  }

  openForNewPlacementGenerate(seedPrompt = ''): Promise<void> {
    this.wish.prompt = seedPrompt;
    return this.open(undefined, 'wish');
  }

  /** One of the library comes onto the board, and the user types to it at once. */
  async place(conceptBuilderId: string): Promise<void> {
    // The card of a caller may hold only the id, so the full row is fetched first; without a row
    // nothing is added.
    const answer = await call({ conceptBuilderId }, 'get').catch(tellProblem);
    if (answer?.conceptBuilder) await this.add(answer.conceptBuilder);
  }

  private async open(target?: QZ_AIConceptBuilder_ID, pane: 'shelves' | 'wish' = 'shelves'): Promise<void> {
    if (this.dialog) return;
    this.target = target;
    this.pane = pane;
    this.problem = '';
    this.shelves.begin();
    const result = openDialog<void>({
      title: 'Rozuduv Edidoris: AI colleagues',
      width: 880,
      body: (dialog) => {
        this.dialog = dialog;
        return this.draw();
      },
      footer: () => this.foot(),
      // Escape on the wish or the form leads back to the shelves, and the false keeps the dialog
      // open. On the shelves, or when closing in another way, the dialog may go unless the user
      // wants to keep unsaved writing.
      mayLeave: async (byEscape) => {
        if (!byEscape || this.pane === 'shelves') return mayGiveUp(this.isWritten);
        await this.back();
        return false;
      },
      loss: () => (this.isWritten ? 'Your persona is not saved.' : ''),
    });
    // Waits until the dialog has closed, so the promise of the `openFor` methods ends only then.
    // The cleanup after it stops a running draft and lets the next `open` through.
    await result;
    this.leavePane();
    this.dialog = undefined;
  }

  /**
   * An arrow function, because it is handed to the form and the text field as a bare callback and
   * must keep its `this`.
   */
  private readonly redraw = (): void => this.dialog?.redraw();

  private draw(): TemplateResult {
    if (this.pane === 'form' && this.form) return html`<div class="personas">${this.form.draw()}${this.problemLine()}</div>`;
    if (this.pane === 'wish') return html`<div class="personas">${this.wishPane()}</div>`;
    return shelvesView(this.shelves, {
      pick: ({ id }) => this.applyConceptBuilder(id),
      create: (idea) => {
        this.wish.prompt = idea;
        this.show('wish');
      },
      tools: (persona) => this.tools(persona),
    });
  }

  private foot(): TemplateResult {
    const { pane, form, drafting, isSaving } = this;
    if (pane === 'shelves')
      return html`<span class="qz-grow"></span>
        <button class="qz-btn is-large" @click=${() => this.edit()}>${icon('plus')}Write one</button>`;
    const main =
      pane === 'wish'
        ? html`<button class="qz-btn is-large is-main" ?disabled=${drafting !== undefined} @click=${() => this.generate()}>
            ${icon('sparkles')}Draft it
          </button>`
        : html`<button class="qz-btn is-large is-main" ?disabled=${isSaving} @click=${() => isSaving || this.save()}>
            ${isSaving ? html`<i class="qz-spinner"></i>` : nothing}${form?.edited ? 'Save' : 'Save for the team'}
          </button>`;
    return html`<button class="qz-btn is-large" @click=${() => this.back()}>Back to the library</button><span class="qz-grow"></span>${main}`;
  }

  private wishPane(): TemplateResult {
    if (this.drafting) return html`${busyLine('Drafting')}`;
    const placeholder = 'Such as “Somebody who helps us to plan a puzzle game for kids”';
    return html`<div class="skills-form">
      ${textArea('Who could help you?', typedFieldOf(this.wish, 'prompt', this.redraw), { id: 'qzPersonaWish', rows: 4, maxLength: AI_PROMPT_MAXLEN, placeholder })}
      ${this.problemLine()}
    </div>`;
  }

  private problemLine(): unknown {
    return this.problem ? html`<p class="qz-error" role="alert">${this.problem}</p>` : nothing;
  }

  private tools(persona: PersonaRow): unknown {
    const { canEdit } = persona;
    const more = ({ currentTarget }: Event) =>
      openMenu(currentTarget as HTMLElement, [
        {
          label: 'Add to the sidebar',
          hint: 'To talk with it without a place on the board',
          icon: 'layout-sidebar-right',
          run: () => this.applyConceptBuilder(persona.id, true),
        },
        canEdit && { label: 'Edit', icon: 'pencil', run: () => this.edit(persona, persona) },
        canEdit && 'line',
        canEdit && { label: 'Delete', icon: 'trash', danger: true, run: () => this.remove(persona) },
      ]);
    return toolButton(`More for ${persona.name}`, 'dots', more);
  }

  private show(pane: 'shelves' | 'wish' | 'form'): void {
    this.leavePane();
    this.pane = pane;
    this.problem = '';
    this.redraw();
  }

  /**
   * Can meet the same form more than once, for instance on going back and then closing, so `end`
   * has to bear repeated calls. Clearing `drafting` is what tells `generate` that its answer is no
   * longer wanted.
   */
  private leavePane(): void {
    this.drafting?.abort();
    this.drafting = undefined;
    this.form?.end();
  }

  private async back(): Promise<void> {
    if (await mayGiveUp(this.isWritten)) this.show('shelves');
  }

  /**
   * Only a changed form counts. A typed wish is given up without a question, as its text is kept
   * anyway.
   */
  private get isWritten(): boolean {
    return this.pane === 'form' && this.form?.isChanged === true;
  }

  /**
   * `draft` fills the fields and `edited` decides what saving does: with it that persona is
   * overwritten, without it a new one is made. The menu of a card passes its row as both, the AI
   * only a draft.
   */
  private edit(draft: Partial<PersonaDraft> = {}, edited?: PersonaRow): void {
    // Has to come before the new form is set, since it ends whichever form is held.
    this.show('form');
    this.form = new PersonaForm(draft, edited, this.redraw, async (styleGuide) => {
      const { iconUrl = '' } = await call({ conceptBuilderId: edited?.id ?? 'new', styleGuide }, 'generateIcon');
      return iconUrl;
    });
  }

  /** Has the AI draft a persona. A user who goes elsewhere meanwhile does not want it any more. */
  private async generate(): Promise<void> {
    const { rtc } = qz_main;
    const prompt = this.wish.prompt.trim();
    this.problem = prompt ? '' : 'Say in a few words who could help you.';
    if (!prompt || this.drafting || !rtc) return this.redraw();
    const drafting = new AbortController();
    this.drafting = drafting;
    this.redraw();
    try {
      const { data } = await rtc.generateAIComp({ prompt }, undefined, 'QZ_AIConceptBuilder_ID', drafting.signal);
      // An answer without personas becomes the text "undefined", which is no JSON, and so ends in
      // the SyntaxError message below. An empty list "[]" gives no draft and opens an empty form.
      const [draft] = JSON.parse(String(data?.generatedConceptBuilders)) as Partial<PersonaDraft>[];
      // Compares the controller itself, since a second draft may have started meanwhile. `edit`
      // then clears `drafting` by way of `show`.
      if (this.drafting === drafting) this.edit(draft);
    } catch (error) {
      if (this.drafting !== drafting) return;
      this.drafting = undefined;
      this.problem = error instanceof SyntaxError ? 'Nothing useful came of that. Say it in other words.' : problemText(error);
      this.redraw();
    }
  }

  /** Saves the persona. Until the service has it, everything stays as it was written. */
  private async save(): Promise<void> {
    const { form } = this;
    if (!form) return;
    form.problem = form.draft.name.trim() ? '' : 'Give it a name.';
    if (form.problem) {
      this.redraw();
      document.getElementById('qzPersonaName')?.focus();
      return;
    }
    this.isSaving = true;
    this.problem = '';
    this.redraw();
    try {
      if (form.file) {
        const project = this.editor.projectObj ?? null;
        form.values.iconUrl = await uploadSkillIcon(form.file, { project, iconMark: 'recipeicon' }, 'concept-builder');
        // Dropped once uploaded, so that another try after a failed save does not upload the
        // picture again.
        form.file = undefined;
      }
      await call({ conceptBuilderId: form.edited?.id, conceptBuilder: form.draft }, 'save');
      display_ActionIndicator(form.edited ? 'Saved' : 'Saved for your team');
      // The user may have left or opened another form during the save; then their view stays
      // untouched. The `finally` below still runs.
      if (this.form !== form || this.pane !== 'form') return;
      this.show('shelves');
      // Moves the shelves to the team's, with search and idea emptied, so that the new persona is
      // not filtered away. The `finally` then loads them anew.
      if (!form.edited) Object.assign(this.shelves, { shelf: 'team', typed: '', idea: '' });
    } catch (error) {
      this.problem = problemText(error);
      if (this.problem !== personaGone) return;
      // Cuts the tie to the deleted persona but keeps the text, so the next save goes out without
      // an id and makes a new one.
      form.loseEdited();
      this.problem = 'Somebody has deleted this one meanwhile. Save what you have written as a new one.';
    } finally {
      this.isSaving = false;
      void this.shelves.renew();
    }
  }

  private async remove({ id }: PersonaRow): Promise<void> {
    if (!(await confirm('Delete this Rozuduv Edidori? This cannot be undone.', { action: 'Delete', danger: true }))) return;
    // A failure is told and then swallowed, so the shelves are renewed either way.
    await call({ conceptBuilderId: id }, 'delete').catch(tellProblem);
    await this.shelves.renew();
  }

  /** The library may know more of it by now than the card does. */
  private async applyConceptBuilder(conceptBuilderId: string, isForSidebar = false): Promise<void> {
    // Both are taken before the wait, because a later `open` replaces `target`. If this dialog has
    // closed by the time the answer comes, the pick is dropped.
    const { dialog, target } = this;
    try {
      const { conceptBuilder: row } = await call({ conceptBuilderId }, 'get');
      if (!row || dialog?.lifetime.aborted) return;
      dialog?.close();
      if (isForSidebar) await this.sidebar.createFromLibraryCb(row, true);
      else if (target) await target._applyLibraryConceptBuilder(row);
      else await this.add(row);
    } catch (error) {
      tellProblem(error);
      void this.shelves.renew();
    }
  }

  private async add(row: PersonaRow): Promise<void> {
    const { editor } = this;
    // Runs on the new component: the view flies to it, then `chatOf` makes its chat if there is
    // none yet, and that gets the focus.
    const begin = async (persona: QZ_Component) => {
      editor.flyToComp(persona);
      (await editor.use('personaController'))?.chatOf(persona as QZ_AIConceptBuilder_ID).focus();
    };
    await editor.addIdeaComp('QZ_AIConceptBuilder_ID', begin, personaValues(row));
  }
}
