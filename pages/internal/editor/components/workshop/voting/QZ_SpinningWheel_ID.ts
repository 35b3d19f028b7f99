/*
 * Draws a wheel, turns it to a randomly chosen option and keeps who got what. spinWheel picks the
 * option first, animateWheel turns the disc to it, and only after that does recordSpin store the
 * spin in spinsJson under the option's position. The result then stands on the wheel for a moment
 * before the results screen takes over. isSpinning, result and ownScreen live in this window alone
 * and decide with the stored showResults which screen is drawn. Options and colours share
 * wheelDataJson as two lists in the same order, so changes to the options carry their origins
 * along.
 */
import { colorOr } from '#common/utils/colours.ts';
import type { Answered } from '#contract/ai/answers.ts';
import './voting.css';
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { counted } from '#common/utils/amounts.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { readObject, tallyRules, votesOf } from '#contract/rooms/tally.ts';
import { convertPrompt, modifyPrompt } from '../../base/GeneratingToolbar.ts';
import { inlineStyle, withProperties } from '../../base/kind.ts';
import { Choosing, type OptionOrigins } from '../base/Choosing.ts';
import { takeListAnswer } from '../base/generating.ts';
import { ItemNumbers } from '../base/ItemNumbers.ts';
import { badge } from '../base/parts.ts';
import { getCurrentUserId, getCurrentUserName, getMemberName, isAnonymous } from '../base/people.ts';
import { panelWith } from '../base/WidgetPanel.ts';
import { darkColorPalettes, drawWheel, newOption, targetAngle } from './wheel.ts';
import { QZ_SpinningWheel_IDQuickSettings } from './wheel-toolbar.ts';

export { QZ_SpinningWheel_IDQuickSettings };

const wheel = {
  text: 'Spin the wheel',
  wheelDataJson: '',
  spinsJson: '',
  pollEnded: false,
  showResults: false,
  allowMultipleSpins: false,
  esize: { width: 360, height: 440 },
};

/**
 * Besides being the fallback for a wheel without options, these texts are how insertOptions
 * recognises what the wheel began with.
 */
const wheelOptions = ['Option 1', 'Option 2', 'Option 3', 'Option 4', 'Option 5', 'Option 6'];
/**
 * Milliseconds for which the result stands on the wheel before the results screen follows.
 */
const resultTime = 2000;

/** A wheel that everybody can spin for one of its options. It remembers who got what. */
export class QZ_SpinningWheel_ID extends withProperties(Choosing<string>, wheel) {
  override readonly kindTitle = 'Spinning wheel';
  readonly mergedTexts = ['wheelDataJson', 'spinsJson'];
  readonly generating = { noun: 'Spinning Wheel' };
  readonly numbers = new ItemNumbers<string>();
  /**
   * Blocks a second spin and keeps the wheel on screen; animateWheel alone sets and clears it.
   */
  isSpinning = false;
  /** The angle at which the last spin in this window has ended, in degrees. */
  currentRotation = 0;
  protected readonly rules = tallyRules.QZ_SpinningWheel_ID;
  /** The screen that this user has gone to. It holds until an editor switches the stored one. */
  private ownScreen: { readonly showsResults: boolean; readonly stored: boolean } | undefined;
  /**
   * The text of the option just won, set by recordSpin and cleared when the results follow. While
   * it is set, showsResults stays false.
   */
  private result: string | undefined;
  private readonly openLists = new Set<number>();

  /**
   * An empty array falls back to the six defaults too, so spinWheel has at least one option to
   * choose from.
   */
  protected optionsIn(text: string): readonly string[] {
    const { options } = readObject(text);
    return Array.isArray(options) && options.length > 0 ? options.map(String) : wheelOptions;
  }

  /**
   * Reading this also forgets an outdated choice. If a user went to the results while the stored
   * value was false and an editor then sets it to true, the two differ, ownScreen is dropped and
   * the stored value counts.
   */
  get showsResults(): boolean {
    if (this.ownScreen?.stored !== this.showResults) this.ownScreen = undefined;
    return !this.isSpinning && this.result === undefined && (this.ownScreen?.showsResults ?? this.showResults);
  }

  /** Chooses the screen in this window alone; nothing goes back to the stored one. */
  showScreen(showsResults: boolean | undefined): void {
    this.ownScreen = showsResults === undefined ? undefined : { showsResults, stored: this.showResults };
    this.render();
  }

  /**
   * A stored colour comes first; otherwise the first palette is used in turn, so with five colours
   * the option at index 5 would get the first again. Object() lets a missing colour list be
   * indexed without an error.
   */
  getOptionColor(index: number): string {
    const [palette = []] = darkColorPalettes;
    return colorOr(Object(readObject(this.wheelDataJson).colors)[index], palette[index % palette.length] as string);
  }

  hasUserSpun(): boolean {
    return this.choice !== undefined;
  }

  getUserLastSpinOption(): number {
    return Number(this.choice ?? -1);
  }

  async spinWheel(): Promise<void> {
    // A missing login or an ended wheel is answered through admit, while a read-only wheel and one
    // that is still turning ignore the click silently.
    if (!this.admit('Please login to spin', this.pollEnded && 'This spinning wheel has ended') || this.readOnly || this.isSpinning) return;
    if (this.hasUserSpun() && !this.allowMultipleSpins) return display_ActionIndicator('You have already spun the wheel');
    const { options } = this;
    // Rounding down gives 0 to length - 1: with six options, a random 0.5 gives index 3.
    const index = Math.floor(Math.random() * options.length);
    await this.animateWheel(targetAngle(index, options.length, Math.random()));
    // Meanwhile it may have been ended, or its options changed.
    const option = options[index] as string;
    // The list from before the turn tells what was won. If its position now holds another text,
    // the option is searched by text: 'B' won at 1 is found at 2 when something was inserted
    // before it. A removed option gives -1, and the spin is not recorded.
    const place = this.options[index] === option ? index : this.options.indexOf(option);
    if (this.pollEnded) display_ActionIndicator('This spinning wheel has ended');
    else if (place < 0) display_ActionIndicator('The options have changed. Spin again');
    else if (!this.readOnly) this.recordSpin(place);
  }

  /**
   * The user is asked for again because seconds have passed since the click; without one, neither
   * a spin nor a result appears.
   */
  recordSpin(optionIndex: number): void {
    const by = getCurrentUserId();
    if (!by) return;
    this.takePart('spinsJson', {
      type: 'vote',
      by,
      key: String(optionIndex),
      spin: { userName: getCurrentUserName(), timestamp: Date.now() },
    });
    this.result = this.options[optionIndex];
    this.render();
    // The result is cleared first, since showsResults stays false as long as there is one.
    const showResults = () => {
      this.result = undefined;
      this.showScreen(true);
    };
    setTimeout(() => this.turnTo(showResults), resultTime);
  }

  addOption(optionText = newOption): void {
    this.appendOption(optionText);
  }

  /** Puts a list behind an option, or in its place where that is new. What the wheel began with goes once it has options of its own. */
  insertOptions(index: number, added: readonly string[]): void {
    const isFirst = (option: string) => option === newOption || wheelOptions.includes(option);
    // Unnamed new options are dropped, but the others keep their old positions as origins for
    // their spins and colours.
    const kept = [...this.options.entries()].filter(([, option]) => option !== newOption);
    const others = kept.every(([, option]) => isFirst(option)) ? [] : kept;
    // Counts the remaining options up to index. With A, an unnamed one and B, adding X and Y at
    // index 1 keeps A from 0 and B from 2; at is 1, and the result is A, X, Y, B with the origins
    // 0, undefined, undefined, 2.
    const at = others.filter(([position]) => position <= index).length;
    const news = added.map((option) => [undefined, option] as const);
    const all = [...others.slice(0, at), ...news, ...others.slice(at)];
    this.saveOptions(
      all.map(([, option]) => option),
      all.map(([origin]) => origin),
    );
  }

  override removeOption(index: number): void {
    if (this.options.length > 2) super.removeOption(index);
    else display_ActionIndicator('Wheel must have at least 2 options');
  }

  renameOption(index: number, text: string): void {
    this.changeOption(index, () => text);
  }

  /**
   * The palette in use, recognised by its first colour, is left out of the draw so that the
   * colours really change.
   */
  generateThemedColors(): void {
    const others = darkColorPalettes.filter(([first]) => first !== this.getOptionColor(0));
    const palette = others[Math.floor(Math.random() * others.length)] ?? [];
    const { options } = this;
    // The finished text is passed as the third argument, because writeList would carry over the
    // old colours.
    this.saveOptions(options, undefined, JSON.stringify({ options, colors: options.map((_, index) => palette[index % palette.length]) }));
  }

  get generatedContent() {
    return { title: this.text, options: this.options };
  }

  override getState(): string {
    return this.standing(this.options.entries(), 'spun');
  }

  getConvertPrompt(prompt: string, _toComp: string, toCompName: string): string {
    return convertPrompt(prompt, toCompName, 'spinning wheel', this.described);
  }

  getModifyPrompt(prompt: string): string {
    return modifyPrompt(prompt, 'spinning wheel data', this.described);
  }

  /** The spins stay under their positions, and go with an option that was only changed. */
  sendGenText(reply: Answered, replace = false): boolean {
    // With origins, writeList takes the colours along. Without them, each position counts as its
    // own origin, and the stored text has no colours, so getOptionColor goes back to the first
    // palette.
    return takeListAnswer(this, [reply, replace], ['generatedwheel', 'options'], (options, from) => {
      if (from) this.saveOptions(options.map(String), from);
      else this.saveOptions(options.map(String), [...this.options.keys()], JSON.stringify({ options }));
    });
  }

  /** Each option keeps its colour. */
  protected writeList(options: readonly string[], origins: OptionOrigins): string {
    // The colours are read from the present wheelDataJson, so this has to run before that is
    // replaced. Origins [2, undefined, 0] give the colour of 2, an empty one and the colour of 0.
    return JSON.stringify({ options, colors: origins.map((origin) => (origin === undefined ? '' : this.getOptionColor(origin))) });
  }

  protected override followPresence(): void {
    this.render();
  }

  protected content(): unknown {
    const aside = this.pollEnded ? badge('Ended') : html`<span class="widget-quiet">${counted(votesOf(this.tally).length, 'spin')}</span>`;
    return [this.heading(aside), this.showsResults ? this.resultsScreen() : this.wheelScreen()];
  }

  /**
   * The other stored fields, such as the colours, go along, but options is written last, so the
   * defaults are described too when none are stored.
   */
  private get described(): string {
    return `${this.text} : ${JSON.stringify({ ...readObject(this.wheelDataJson), options: this.options })}`;
  }

  /** Turns the wheel from where it rests, which is within one turn: so every spin has its five turns or nearly. */
  private async animateWheel(target: number): Promise<void> {
    // The starting angle has to be read before currentRotation is overwritten below.
    const [from, duration] = [this.currentRotation, 4000 + Math.random() * 1000];
    this.isSpinning = true;
    this.result = undefined;
    // The disc is drawn at its resting angle before the animation runs over it. A target of 1890
    // rests at 90, which looks the same, so nothing jumps when the animation ends.
    this.currentRotation = target % 360;
    // isSpinning is already set, so the wheel screen is the one drawn, and the disc is there when
    // the animation looks for it.
    this.render();
    this.renderNow();
    const rotate = [`${from}deg`, `${target}deg`];
    this.element.querySelector('.wheel-disc')?.animate({ rotate }, { duration, easing: 'cubic-bezier(0.17, 0.67, 0.12, 0.99)' });
    // The wait has its own timer of the same length, so the spin also comes to an end when no disc
    // was found to animate.
    await new Promise((resolve) => setTimeout(resolve, duration));
    this.isSpinning = false;
    this.render();
  }

  private wheelScreen(): unknown {
    // Without a spin the position is -1 and own is undefined. During a turn the earlier result is
    // hidden. The status element stays in the page and only its content changes, so that screen
    // readers announce the result.
    const own = this.options[this.getUserLastSpinOption()];
    return html`<div class="wheel-stage">
        <div class="wheel">
          ${drawWheel(this.options, (index) => this.getOptionColor(index), this.currentRotation)}<i class="wheel-pointer"></i>
          <button class="wheel-hub" aria-disabled=${this.isSpinning} @click=${() => this.spinWheel()}>Spin</button>
          <div role="status">${this.result === undefined ? nothing : html`<b class="wheel-result">${this.result}</b>`}</div>
        </div>
      </div>
      <footer class="widget-foot">
        <span class="qz-clip">${own === undefined || this.isSpinning ? '' : `You got ${own}`}</span>
        <button class="widget-link" @click=${() => this.showScreen(true)}>Results</button>
      </footer>`;
  }

  private resultsScreen(): unknown {
    const { tally } = this;
    const [total, own] = [votesOf(tally).length, this.getUserLastSpinOption()];
    const row = (option: string, index: number) => {
      const spins = tally.get(String(index)) ?? [];
      // A spin is stored either as a bare user id or as an object that also has the name from the
      // time of the spin.
      const names = spins.map((spin) => (typeof spin === 'string' ? getMemberName(spin) : getMemberName(spin.userId, spin.userName)));
      const isOpen = this.openLists.has(index);
      // delete returns false when the position was not in the set, and only then is it added: one
      // call closes an open list, the other opens it.
      const toggle = () => {
        if (!this.openLists.delete(index)) this.openLists.add(index);
        this.render();
      };
      const participants = html`<button class="widget-link" aria-expanded=${isOpen} @click=${toggle}>${isOpen ? 'Hide participants' : `Show participants (${spins.length})`}</button>
        <span class="wheel-names ${isOpen ? 'is-open' : ''}"><span>${names.join(', ') || 'No spins yet'}</span></span>`;
      // The width is not rounded, so 1 of 3 spins gives 33.33…%, and without spins it is 0.
      // Anonymous viewing shows the bare count in place of the names.
      return html`<li class="widget-row poll-option wheel-row ${index === own ? 'is-own' : ''}" style="--share: ${total && (100 * spins.length) / total}%">
        <i class="wheel-dot" style=${inlineStyle({ background: this.getOptionColor(index) })}></i><span class="widget-text" dir="auto">${option}</span>
        ${isAnonymous() ? html`<b>${spins.length}</b>` : participants}
      </li>`;
    };
    return html`<ul class="widget-list is-scrolled">${this.options.map(row)}</ul>
      <button class="widget-button" @click=${() => this.showScreen(false)}>${icon('rotate-clockwise')}Back to the wheel</button>`;
  }
}

export const QZ_SpinningWheel_IDSettings = panelWith(QZ_SpinningWheel_IDQuickSettings);
