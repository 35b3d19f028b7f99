import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { pictureAddress } from '#common/media/picture-address.ts';
import type { QZ_Image } from '#common/records/QZ_Image.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { toolButton } from '#common/widgets/controls.ts';
import type { IntakeQuestion } from '#contract/ai/hands.ts';
import type { BrandKit } from '#contract/brand-kits.ts';
import { cutText } from '#contract/cut-text.ts';
import type { Skill } from '#subjects/skills/skill.ts';

export interface IntakeAnswer {
  readonly label: string;
  readonly value: string;
}

/** The choices that a request carries as data instead of words. */
export interface Chosen {
  readonly logo?: QZ_Image | undefined;
  readonly skill?: Skill | undefined;
  /** The id of a brand kit, or empty for none, whatever the conversation has. */
  readonly brand?: string | undefined;
}

/** The brand kits that a question for a logo offers. */
export interface OfferedKits {
  readonly kits: readonly BrandKit[];
  readonly canManage: boolean;
  /** The kit that the conversation has. */
  readonly usual: string;
  /** Lets the user look at all of them, or make a new one. Takes the id of the one that is picked. */
  choose(take: (id: string) => void, createsNew: boolean): unknown;
}

interface Options {
  /** Nothing where there are none, and until they are listed. */
  readonly brands?: () => OfferedKits | undefined;
  /** False when that has to wait. */
  readonly create: (answers: readonly IntakeAnswer[], chosen: Chosen) => boolean;
  /** Lets the user pick a skill; without it nobody is asked for one. */
  readonly pickSkill?: () => Promise<Skill | undefined>;
  readonly pickLogo: () => Promise<QZ_Image | undefined>;
  /** Has further questions designed, other than those of these labels. Without any the form stays as it is. */
  readonly askMore?: (labels: readonly string[]) => Promise<readonly IntakeQuestion[]>;
  readonly changed: () => unknown;
}

/** Quick questions in the conversation. Once they are answered, or another question takes their place, they only show. */
export class IntakeForm {
  isDone = false;
  private isAsking = false;
  logo: QZ_Image | undefined;
  skill: Skill | undefined;
  /** The id of the chosen brand kit; empty once the user wants none. */
  brand: string | undefined;
  /** The positions of the chosen values, by question. */
  private readonly picks = new Map<IntakeQuestion, readonly number[]>();
  private readonly numbers = new Map<IntakeQuestion, number>();
  private readonly texts = new Map<IntakeQuestion, string>();

  constructor(
    private questions: readonly IntakeQuestion[],
    private readonly options: Options,
  ) {}

  /** Adds further questions to an open form. */
  appendIntakeQuestions(questions: readonly IntakeQuestion[]): void {
    if (!this.isDone) this.questions = [...this.questions, ...questions];
    this.options.changed();
  }

  close(): void {
    this.isDone = true;
    this.options.changed();
  }

  /** The answers in the order of the questions. What was left open is no answer, and the picture goes another way. */
  get answers(): IntakeAnswer[] {
    return this.questions
      .map((question) => ({ label: question.label.trim(), value: question.kind === 'logo' ? '' : this.answerOf(question) }))
      .filter(({ label, value }) => label && value);
  }

  /** Pressing the chosen value of a single choice takes it back. */
  pick(question: IntakeQuestion, index: number): void {
    const before = this.picks.get(question) ?? [];
    const others = question.kind === 'some' ? before.filter((each) => each !== index) : [];
    this.write(() => this.picks.set(question, before.includes(index) ? others : [...others, index].sort((one, other) => one - other)));
  }

  /** What would go beyond the least or the most is refused. */
  stepBy(question: IntakeQuestion, step: number): void {
    const next = this.numberOf(question) + step;
    const [least, most] = limitsOf(question);
    if (Number.isFinite(next) && next >= least && next <= most) this.write(() => this.numbers.set(question, next));
  }

  draw(): TemplateResult {
    const create = () => {
      if (!this.isDone && this.options.create(this.answers, { logo: this.logo, skill: this.skill, brand: this.brand })) this.close();
    };
    return html`<form class="hands-form qzHVOIntake" @submit=${(event: Event) => event.preventDefault()}>
      <h3>A few quick questions</h3>
      ${this.questions.map((question) => html`<fieldset ?disabled=${this.isDone}><legend>${question.label}</legend>${this.control(question)}</fieldset>`)}
      ${this.skillField()}
      ${this.isDone ? nothing : html`<div class="qz-line"><button type="button" class="qz-btn is-main" @click=${create}>${icon('sparkles')}Create</button>${this.moreButton()}</div>`}
    </form>`;
  }

  private moreButton(): unknown {
    const { askMore } = this.options;
    if (!askMore) return nothing;
    const ask = async () => {
      this.write(() => {
        this.isAsking = true;
      });
      const known = new Set(this.questions.map(({ label }) => label));
      const answer = await askMore([...known]).catch(() => undefined);
      const more = answer?.filter(({ label }) => !known.has(label)) ?? [];
      if (more.length === 0)
        display_ActionIndicator(answer ? 'There is nothing more to ask.' : 'No questions came. Try again in a moment.');
      this.isAsking = false;
      this.appendIntakeQuestions(more);
    };
    return html`<button type="button" class="qz-btn" ?disabled=${this.isAsking} @click=${ask}>
      ${this.isAsking ? html`<i class="qz-spinner"></i>` : nothing}More questions
    </button>`;
  }

  private control(question: IntakeQuestion): unknown {
    const { kind, values, label } = question;
    const chosen = this.picks.get(question) ?? [];
    if (kind === 'one' || kind === 'some') {
      const chip = (value: string, index: number) =>
        html`<button type="button" class="qz-btn" aria-pressed=${chosen.includes(index)} @click=${() => this.pick(question, index)}>${value}</button>`;
      return html`<div class="hands-choices">${values.map(chip)}</div>`;
    }
    if (isCounted(question)) {
      return html`<div class="hands-steps">
        ${toolButton('Less', 'minus', () => this.stepBy(question, -stepOf(question)))}<output>${this.numberOf(question)}</output>
        ${toolButton('More', 'plus', () => this.stepBy(question, stepOf(question)))}
      </div>`;
    }
    if (kind === 'scale') {
      const [at = -1] = chosen;
      const dot = (value: string, index: number) =>
        html`<button type="button" role="radio" class="hands-dot ${index <= at ? 'is-on' : ''}" aria-checked=${index === at} aria-label=${value} title=${value}
          @click=${() => this.write(() => this.picks.set(question, [index]))}></button>`;
      return html`<div class="hands-scale" role="radiogroup" aria-label=${label}>
          <i style="width: calc(${filledPercent(at, values.length)}% - 8px)" ?hidden=${at < 1}></i>${values.map(dot)}
        </div>
        <output class="hands-ends qz-quiet">${values[at] ?? [values[0], values.at(-1)].map((end) => html`<span>${end}</span>`)}</output>`;
    }
    if (kind === 'logo') return [this.brandField(), this.logoField()];
    const type = kind === 'date' ? (values[0] === 'month' ? 'month' : 'date') : 'text';
    const write = ({ currentTarget }: Event) => void this.texts.set(question, (currentTarget as HTMLInputElement).value);
    return html`<input class="qz-field" type=${type} maxlength="300" aria-label=${label} @input=${write} />`;
  }

  private brandField(): unknown {
    const { kits = [], canManage = false, usual = '', choose } = this.options.brands?.() ?? {};
    if (!choose || (kits.length === 0 && !canManage)) return nothing;
    const chosen = this.brand ?? usual;
    const pick = (brand: string) =>
      this.write(() => {
        this.brand = brand;
      });
    const chip = (id: string, content: unknown) =>
      html`<button type="button" class="qz-btn" aria-pressed=${chosen === id} @click=${() => pick(id)}>${content}</button>`;
    const dots = ({ colors }: BrandKit) => colors.slice(0, 3).map(({ hex }) => html`<i class="qz-swatch" style="--color: ${hex}"></i>`);
    return html`<div class="hands-choices hands-brands" role="group" aria-label="Brand kit">
      ${kits.length > 0 ? [chip('', 'No brand kit'), kits.map((kit) => chip(kit.id, html`${dots(kit)}${kit.name}`))] : nothing}
      ${kits.length > 0 ? toolButton('Look at the brand kits', 'palette', () => choose(pick, false)) : nothing}
      ${canManage ? toolButton('New brand kit', 'plus', () => choose(pick, true)) : nothing}
    </div>`;
  }

  private logoField(): unknown {
    const { logo } = this;
    const pick = async () => {
      const image = await this.options.pickLogo();
      // The form may have been answered while the library was open.
      if (image)
        this.write(() => {
          this.logo = image;
        });
    };
    if (!logo) return html`<div><button type="button" class="qz-btn" @click=${pick}>${icon('photo')}Choose a picture</button></div>`;
    return html`<div class="hands-logo">
      <img src=${pictureAddress(logo.id)} alt="" /><span class="qz-clip">${cutText(logo.name || 'logo', 24)}</span>
      ${toolButton('Remove', 'x', () =>
        this.write(() => {
          this.logo = undefined;
        }),
      )}
    </div>`;
  }

  /** What the AI should mind besides, such as a design system. */
  private skillField(): unknown {
    const { skill } = this;
    const { pickSkill } = this.options;
    if (!pickSkill) return nothing;
    const pick = async () => {
      const picked = await pickSkill();
      // The form may have been answered while the library was open.
      if (picked)
        this.write(() => {
          this.skill = picked;
        });
    };
    const none = () =>
      this.write(() => {
        this.skill = undefined;
      });
    return html`<fieldset ?disabled=${this.isDone}><legend>Skill</legend><div class="hands-choices">
      <button type="button" class="qz-btn" aria-pressed=${!skill} @click=${none}>None</button>
      <button type="button" class="qz-btn" aria-pressed=${skill !== undefined} @click=${pick}>${icon('wand')}${skill?.name || 'Choose a skill'}</button>
    </div></fieldset>`;
  }

  private write(change: () => unknown): void {
    if (this.isDone) return;
    change();
    this.options.changed();
  }

  private numberOf(question: IntakeQuestion): number {
    return this.numbers.get(question) ?? startOf(question);
  }

  private answerOf(question: IntakeQuestion): string {
    const { kind, values } = question;
    if (isCounted(question)) return String(this.numberOf(question));
    if (kind === 'text' || kind === 'date') return (this.texts.get(question) ?? '').trim();
    const picks = this.picks.get(question) ?? [];
    const picked = picks.map((index) => values[index]);
    const left = values.filter((_, index) => !picks.includes(index));
    // The model would otherwise take what was picked only for what matters most.
    const without = kind === 'some' && picked.length > 0 && left.length > 0 ? ` only (leave out: ${left.join(', ')})` : '';
    return picked.join(', ') + without;
  }
}

/** The filled part of a scale, in per cent, when the dot at this position is chosen. */
export const filledPercent = (index: number, count: number): number =>
  count > 1 ? Math.round((Math.max(0, index) / (count - 1)) * 100) : 0;

/** A year is chosen like a number. */
const isCounted = ({ kind, values }: IntakeQuestion) => kind === 'number' || (kind === 'date' && values[0] === 'year');

function limitsOf({ kind, values }: IntakeQuestion): readonly [number, number] {
  if (kind === 'date') return [1900, 2200];
  const [least = 0, most = 100] = values.map((value) => Number.parseFloat(value)).filter(Number.isFinite);
  return [Math.min(least, most), Math.max(least, most)];
}

/** A range of thousands is not gone through one by one. */
function stepOf(question: IntakeQuestion): number {
  if (question.kind === 'date') return 1;
  const [least, most] = limitsOf(question);
  return 10 ** Math.max(0, Math.floor(Math.log10((most - least) / 10)));
}

function startOf(question: IntakeQuestion): number {
  if (question.kind === 'date') return new Date().getFullYear();
  const [least, most] = limitsOf(question);
  const step = stepOf(question);
  return Math.max(least, Math.round((least + most) / 3 / step) * step);
}
