/*
 * Turns a short description into skill drafts and hands the chosen one to the library, which opens
 * it for correction. A described wish takes the first draft at once, while a surprise shows all
 * drafts as cards to pick from. The `run` field holds the request under way: it switches the view
 * to the busy line, blocks a second request and tells a late answer from a current one. Each
 * change of state is followed by a redraw of the library, as nothing here draws by itself.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { problemText } from '#common/problems.ts';
import { AI_PROMPT_MAXLEN, requireAI } from '#common/utils/ai.ts';
import { dropDown, textArea } from '#common/widgets/controls.ts';
import { busyLine } from '#common/widgets/progress.ts';
import type { OutputType } from '#contract/skills.ts';
import { typedFieldOf } from '../store/form.ts';
import { skillIcon } from './list-pane.ts';
import { skillTypes } from './SkillForm.ts';
import type { SkillDraft } from './SkillHost.ts';
import type { SkillLibrary } from './SkillLibrary.ts';
import { loadOutputTypes, outputTypeOptions } from './skill.ts';

/** Has the AI draft skills, which the user then corrects. Drafts that come after they have gone elsewhere are lost. */
export class Drafting {
  /**
   * Bound directly to the fields of the form, and copied into the request when drafting starts.
   */
  readonly wish = { prompt: '', outputType: '', skillType: 'write' as keyof typeof skillTypes };
  /**
   * Empty until the types are loaded; the constructor redraws then, so the choice fills in later.
   */
  private types: Readonly<Record<string, OutputType>> = {};
  /** Several to choose from, until one is chosen. */
  private drafts: readonly SkillDraft[] = [];
  /**
   * Set only while the AI is drafting. Its identity matters: whoever awaits an answer compares it
   * with their own controller.
   */
  private run: AbortController | undefined;
  private problem = '';
  /**
   * Set by an attempt to draft from a description. The message appears only while the prompt is
   * also empty, so it goes away as soon as something is typed.
   */
  private isMissing = false;

  constructor(private readonly library: SkillLibrary) {
    // A scope with an empty list gives `undefined` here, and so falls back to the usual output as
    // well.
    this.wish.outputType = library.scope?.outputTypes[0] ?? library.host.usualOutput;
    void loadOutputTypes().then((types) => {
      this.types = types;
      library.redraw();
    });
  }

  /**
   * Clearing `run` right after aborting makes `generate` drop whatever still arrives, be it drafts
   * or the error of the abort. It does not redraw; `cancel` adds that.
   */
  stop(): void {
    this.run?.abort();
    this.run = undefined;
  }

  draw(): TemplateResult {
    const { library, wish, drafts, run, problem } = this;
    if (run) return html`${busyLine('Drafting')}<p><button class="qz-btn" @click=${() => this.cancel()}>Cancel</button></p>`;
    const field = <Name extends keyof typeof wish>(name: Name) => typedFieldOf(wish, name, library.redraw);
    // A host with skills that read asks for the skill's direction, and any other asks for the
    // output. Only one of the two is shown, but both values go into the request.
    const kind = library.host.hasReadSkills
      ? html`<div class="qz-label">What it does${dropDown('What it does', field('skillType'), skillTypes)}</div>`
      : html`<div class="qz-label">What it makes${dropDown<string>('What it makes', field('outputType'), outputTypeOptions(this.types))}</div>`;
    const error = this.isMissing && !wish.prompt.trim() ? 'Please describe the skill you want.' : undefined;
    const placeholder = 'Such as “Release plans in our style: always with a way back, and who tells the customers”';
    return html`<div class="qz-scroll skills-form">
      ${textArea('Describe the skill', field('prompt'), { id: 'qzSkillGenPrompt', rows: 4, maxLength: AI_PROMPT_MAXLEN, placeholder, ...(error && { error }) })}
      <div class="qz-line">
        ${kind}
        ${library.host.hasReadSkills ? nothing : html`<button class="qz-btn is-large" @click=${() => this.generate(true)}>Surprise me</button>`}
      </div>
      ${problem ? html`<p class="qz-error" role="alert">${problem}</p>` : nothing}
      <div class="skills-drafts">${drafts.map((draft) => this.draftCard(draft))}</div>
    </div>`;
  }

  /**
   * Hidden during a run, when the view offers Cancel instead.
   */
  button(): unknown {
    return this.run ? nothing : html`<button class="qz-btn is-large is-main" @click=${() => this.generate(false)}>Draft the skill</button>`;
  }

  private cancel(): void {
    this.stop();
    this.library.redraw();
  }

  private async generate(isRandom: boolean): Promise<void> {
    const { library, wish } = this;
    // Has to be set before the redraw, which shows the missing description even though the next
    // check then returns.
    this.isMissing = !isRandom;
    library.redraw();
    // `requireAI` comes last, so it is not called for an empty description or during another run.
    if ((!isRandom && !wish.prompt.trim()) || this.run || !requireAI()) return;
    const run = new AbortController();
    this.run = run;
    this.problem = '';
    this.drafts = [];
    try {
      const drafts = await library.host.writeDrafts({ ...wish, prompt: wish.prompt.trim(), isRandom }, run.signal);
      // The user has cancelled, or has even started another run meanwhile. Its state must not be
      // touched, so this leaves without a redraw.
      if (this.run !== run) return;
      this.run = undefined;
      // A surprise waits for a choice among the cards; otherwise the first draft is opened right
      // away and the rest are dropped.
      if (isRandom) this.drafts = drafts;
      else if (drafts[0]) this.take(drafts[0]);
    } catch (error) {
      // The same check for failures: after `stop` the abort ends up here and shows nothing.
      if (this.run !== run) return;
      this.run = undefined;
      // A user who has used up their answers has read that already.
      if (Object(error).name !== 'AbortError') this.problem = problemText(error);
    }
    library.redraw();
  }

  /**
   * Empties the view before the library goes on, so that coming back starts with a blank
   * description. The chosen output type stays, and goes along because a draft does not decide it.
   */
  private take(draft: SkillDraft): void {
    const { outputType } = this.wish;
    this.drafts = [];
    this.isMissing = false;
    this.wish.prompt = '';
    this.library.create(draft, outputType);
  }

  private draftCard(draft: SkillDraft): TemplateResult {
    return html`<button class="skill-card" @click=${() => this.take(draft)}>
      ${skillIcon(draft.titleIcon)}<span class="skill-words"><b>${draft.name}</b><span>${draft.description}</span></span>
    </button>`;
  }
}
