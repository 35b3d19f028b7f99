/*
 * Draws a poll, takes votes in it and gives its owner a toolbar and settings panel to run it. The
 * options are kept as JSON in pollDataJson, and the votes lie apart in votesJson under the
 * position of their option. content() picks between a screen for writing the options and one for
 * voting. A click on an option goes through castVote, which checks the user, sends the vote and
 * lets the state of the poll choose the screen again. The toolbar changes the same startPoll and
 * pollEnded fields, so both screens follow it. Which screen is shown belongs to this window and is
 * not stored with the poll.
 */
import type { Answered } from '#contract/ai/answers.ts';
import './voting.css';
import { html, nothing } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import { seenThroughService } from '#common/media/outside-picture.ts';
import { addressNow } from '#common/media/picture-address.ts';
import { counted } from '#common/utils/amounts.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { announce } from '#common/widgets/announce.ts';
import { sortable } from '#common/widgets/lists/sortable.ts';
import { confirm } from '#common/widgets/questions.ts';
import { readObject, tallyRules } from '#contract/rooms/tally.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import type { ScreenPoint } from '#stage/run-gesture.ts';
import { convertPrompt, modifyPrompt } from '../../base/GeneratingToolbar.ts';
import { toggleButton, toolButton, withProperties } from '../../base/kind.ts';
import { Choosing } from '../base/Choosing.ts';
import { takeListAnswer } from '../base/generating.ts';
import { ItemNumbers } from '../base/ItemNumbers.ts';
import { owned } from '../base/Owned.ts';
import { action, addingField, byGrip, dragLabel, Rewriting, rowGrip, stateBadge } from '../base/parts.ts';
import { panelWith } from '../base/WidgetPanel.ts';
import { WidgetToolbar } from '../base/WidgetToolbar.ts';
import { getMediaThumbnail, isVideoUrl, pickMedia, showMediaModal, withStorePictures } from './media.ts';

/**
 * An option is a bare string as long as it has no picture. setOptionImage turns it into an object
 * and removeOptionImage turns it back, so every reader has to handle both forms.
 */
type Option = string | { readonly text: string; readonly image: string };

/**
 * Objects come from parsed JSON and are only cast to the type, so a field may be missing or be a
 * number; these two readers return a string in either case.
 */
const textOf = (option: Option) => (typeof option === 'string' ? option : String(option.text ?? ''));
const getOptionImage = (option: Option) => (typeof option === 'string' ? '' : String(option.image ?? ''));
/**
 * An object passes through unchecked; everything else becomes text, so 7 gives '7' and null gives
 * ''.
 */
const toOption = (value: unknown): Option => (typeof value === 'object' && value !== null ? (value as Option) : String(value ?? ''));

/**
 * pollOptions is the fallback that optionsIn uses as long as pollDataJson holds no options array.
 */
const poll = {
  text: 'What should we do next?',
  pollDataJson: '',
  pollOptions: ['Option 1', 'Option 2', 'Option 3'],
  votesJson: '',
  startPoll: false,
  pollEnded: false,
  autoHeight: true,
  esize: { width: 360, height: 300 },
};

/** A question with options. Its owner writes it and starts it; then everybody has one vote. */
export class QZ_Poll_ID extends withProperties(Choosing<Option>, poll, owned) {
  override readonly kindTitle = 'Poll';
  readonly mergedTexts = ['pollDataJson', 'votesJson'];
  readonly generating = { noun: 'Poll', hint: 'Prompt to generate a new poll (include image keywords if needed)' };
  protected readonly rules = tallyRules.QZ_Poll_ID;
  /** Which screen this window shows; until the user says, the results once they have voted or nobody can. */
  private wantsResults: boolean | undefined;
  /**
   * The open text field is remembered by the option's number from ItemNumbers, not by its
   * position. writingScreen turns the number back into a position at the moment the text is
   * written.
   */
  private readonly rewriting = new Rewriting<number>(this);
  private readonly numbers = new ItemNumbers<Option>();

  /**
   * An empty array counts as a list: {"options":[]} gives a poll without options, while a text
   * with no array gives the three of pollOptions.
   */
  protected optionsIn(text: string): readonly Option[] {
    const { options } = readObject(text);
    return (Array.isArray(options) ? options : this.pollOptions).map(toOption);
  }

  /**
   * Because of ??, an explicit false stands: someone who has voted and presses "Change vote" gets
   * the voting buttons, although their choice alone would lead to the results.
   */
  get showResults(): boolean {
    return this.wantsResults ?? (this.pollEnded || (this.startPoll && this.choice !== undefined));
  }

  /** Nothing leaves it to the state of the poll again. */
  showScreen(wantsResults: boolean | undefined): void {
    this.wantsResults = wantsResults;
    this.refresh();
  }

  /**
   * The choice is the key of the vote, a position as text, so '2' gives 2. Without a vote it is
   * -1, which equals no row's index and which votingScreen tests with own < 0.
   */
  getUserVotedOption(): number {
    return Number(this.choice ?? -1);
  }

  /**
   * Each condition that does not hold hands false to admit instead of a message. What admit
   * returns is the voter written into the vote, and without one nothing happens.
   */
  castVote(optionIndex: number): void {
    const by = this.admit(
      'Please login to vote',
      this.pollEnded && 'This poll has ended',
      !this.startPoll && 'Polling has not started yet',
      this.readOnly && 'Voting is disabled',
    );
    // The index test refuses positions outside the list, such as 3 in a poll of three options.
    if (!by || !(optionIndex in this.options)) return;
    // Choosing the same option again sends no second vote, but the announcement and the change of
    // screen below still happen. That is how a user leaves "Change vote" without changing
    // anything.
    if (this.getUserVotedOption() !== optionIndex) this.takePart('votesJson', { type: 'vote', by, key: String(optionIndex) });
    announce(`Voted for ${textOf(this.options[optionIndex] as Option)}, ${this.getState()}`);
    // Dropping the wish lets showResults decide again, so a running poll shows the results once
    // the choice is set.
    this.showScreen(undefined);
  }

  /**
   * Someone other than the owner gets a message, while a poll that already runs is left alone
   * silently. The toolbar has its own way to start, toggleStartPoll, which does not pass through
   * here.
   */
  startPollAction(): void {
    if (!this.isOwner()) display_ActionIndicator('Only the poll owner can start the poll');
    if (!this.isOwner() || this.startPoll) return;
    this.edit(() => {
      this.startPoll = true;
    });
    display_ActionIndicator('Poll started!');
  }

  addOption(text: string): void {
    this.appendOption(text);
  }

  /**
   * Keeps the form of the option: a string is replaced, and { text: 'A', image: 'x' } renamed to
   * 'B' becomes { text: 'B', image: 'x' }.
   */
  updateOption(index: number, text: string): void {
    this.changeOption(index, (option) => (typeof option === 'string' ? text : { ...option, text }));
  }

  setOptionImage(index: number, image: string): void {
    this.changeOption(index, (option) => ({ text: textOf(option), image }));
  }

  /**
   * textOf is itself the change: it reduces the option to its bare text, and the picture goes with
   * the object.
   */
  removeOptionImage(index: number): void {
    this.changeOption(index, textOf);
  }

  /** Once it runs, one votes there: Enter leads to the votes. */
  override openEditor(_editor?: EditorController, at?: ScreenPoint): boolean {
    // Before the start this does nothing and returns false; after it, true is returned whether a
    // message was shown or the focus was moved.
    if (!this.startPoll) return false;
    // A PointerEvent is a MouseEvent too, so every opening by pointer gets the message. Otherwise
    // the focus goes to the first button, without scrolling the page.
    if (at instanceof MouseEvent) display_ActionIndicator('Cannot edit title after poll has started');
    else this.element.querySelector('button')?.focus({ preventScroll: true });
    return true;
  }

  /** Once it runs, letters are tools. */
  override beginWriting(): boolean {
    if (!this.startPoll) this.editor?.editText();
    return !this.startPoll;
  }

  /**
   * Leads on from the title to the first option. A running poll, or one without options, has no
   * such field and leaves the step to the base class.
   */
  override writeOn(): boolean {
    if (this.startPoll || this.options.length === 0) return super.writeOn();
    // Editing of the title ends before the option's field opens, so that two fields are not
    // written in at once.
    this.editor?.stopEditingText();
    this.rewriting.open(this.numbers.follow(this.options)[0]);
    return true;
  }

  getStoreExportData(encodedData: unknown, storeTemplateID: string): string | null {
    return withStorePictures(encodedData, storeTemplateID);
  }

  get generatedContent() {
    return { title: this.text, options: this.options };
  }

  /**
   * One line each for the title, the options and the state; empty ones are filtered out, so an
   * option without text leaves no blank line.
   */
  override getSaidContent(): unknown {
    return [this.text, ...this.options.map(textOf), this.getState()].filter(Boolean).join('\n');
  }

  /**
   * The positions go along with the texts because the votes are stored under them.
   */
  override getState(): string {
    return this.standing(this.options.map((option, index) => [index, textOf(option)]));
  }

  getConvertPrompt(prompt: string, _toComp: string, toCompName: string): string {
    return convertPrompt(prompt, toCompName, 'poll', this.described);
  }

  getModifyPrompt(prompt: string): string {
    return modifyPrompt(prompt, 'poll data', this.described);
  }

  /** Other options have none of the old votes; those that were only changed keep theirs. */
  sendGenText(reply: Answered, replace = false): boolean {
    // If the answer comes without origins, from becomes an empty array and not undefined, which
    // tells saveOptions that no new option stems from an old one.
    if (this.isOwner())
      return takeListAnswer(this, [reply, replace], ['generatedpoll', 'options'], (options, from = []) =>
        this.saveOptions(options.map(toOption), from),
      );
    display_ActionIndicator('Only the poll owner can change its options');
    return true;
  }

  protected override get showsAll(): boolean {
    return this.canEdit && this.isOwner();
  }

  protected writeList(options: readonly Option[]): string {
    return JSON.stringify({ options });
  }

  /**
   * The writing screen needs all four conditions. An owner who switches on the results before the
   * start therefore sees the result rows, and everybody else sees the voting rows with the note
   * that the poll is waiting.
   */
  protected content(): unknown {
    const isWriting = !this.startPoll && !this.showResults && this.canEdit && this.isOwner();
    return [this.heading(stateBadge(this)), isWriting ? this.writingScreen() : this.votingScreen()];
  }

  /**
   * The prompts carry the options in the same JSON form that is stored, pictures included.
   */
  private get described(): string {
    return `${this.text} : ${this.writeList(this.options)}`;
  }

  private writingScreen(): unknown {
    const { options } = this;
    const numbers = this.numbers.follow(options);
    const row = (option: Option, index: number) => {
      const number = numbers[index] as number;
      // What follows this row: the number of the next option or, behind the last one, a function
      // that begins a new option. With the numbers [4, 5, 6], row 0 gets 5 and row 2 gets the
      // function.
      const next = numbers[index + 1] ?? (() => this.writeNext());
      // The position is looked up when the text is written, not when the row is drawn, since
      // options may have been moved or deleted in between and index would then point to another
      // one.
      const write = (text: string) => this.updateOption(this.numbers.follow(this.options).indexOf(number), text);
      return html`<li class="widget-row poll-option">
        ${rowGrip('Reorder option')}${thumbnail(option)}
        ${this.rewriting.text(number, textOf(option), 'Option', write, next)}
        <span class="widget-actions">
          ${action('Edit option', 'pencil', () => this.rewriting.open(number))}
          ${getOptionImage(option) ? action('Remove picture or video', 'photo-off', () => this.removeOptionImage(index)) : action('Add picture or video', 'photo', () => this.pickImage(index))}
          ${action('Delete option', 'trash', () => this.removeOption(index))}
        </span>
      </li>`;
    };
    // The rows are keyed by number, so lit moves the existing elements when the order changes, and
    // an open text field stays in the row of its option.
    return html`<ul class="widget-list" ${sortable((from, to) => this.moveOption(from, to), byGrip)} @dragstart=${dragLabel(this, 'Reorder option')}>
        ${repeat(options, (_, index) => numbers[index], row)}
      </ul>
      ${addingField('Add an option', (text) => this.addOption(text))}
      <button class="widget-button is-main" @click=${() => this.startPollAction()}>${icon('player-play')}Start poll</button>`;
  }

  /** The results stand in the same rows, so the poll is as high for those who have voted as for the others. */
  private votingScreen(): unknown {
    const { options, showResults } = this;
    const counts = options.map((_, index) => this.countOf(index));
    const total = counts.reduce((sum, count) => sum + count, 0);
    const own = this.getUserVotedOption();
    const row = (option: Option, index: number) => {
      // With no votes the share is 0 and the division 0/0 is never made. Shares are rounded one by
      // one: votes of 2 and 1 give 67% and 33%, but three options with one vote each give 33%
      // each, 99% together.
      const share = total && Math.round((100 * (counts[index] ?? 0)) / total);
      // While the results are hidden, --share stays 0%, so the row does not give away how the vote
      // stands. The button that votes exists only then, so a vote can be changed only after going
      // back to the voting screen.
      return html`<li class="widget-row poll-option ${index === own ? 'is-own' : ''}" style="--share: ${showResults ? share : 0}%">
        ${showResults ? nothing : html`<button class="widget-cover" aria-label="Vote for ${textOf(option)}" @click=${() => this.castVote(index)}></button>`}
        <span class="widget-mark ${index === own ? 'is-on' : ''}">${icon('check')}</span>${thumbnail(option)}
        <span class="widget-text" dir="auto">${textOf(option)}</span>
        <span class="poll-share">${showResults ? html`<small>${counts[index]}</small>${share}%` : nothing}</span>
      </li>`;
    };
    const isOpen = this.startPoll && !this.pollEnded;
    const other = showResults ? (own < 0 ? 'Vote' : 'Change vote') : 'Show results';
    // From the results there is a way back only while votes are taken. From the voting screen
    // there is one to the results only when the poll has ended or the user has voted. In just
    // these cases showScreen(undefined) leads to the results, which is why the link can pass
    // undefined.
    const hasOther = showResults ? isOpen : this.pollEnded || (isOpen && own >= 0);
    // Before the start an empty row stands where the writing screen has its field for adding.
    return html`<ul class="widget-list">${options.map(row)}</ul>
      ${this.startPoll || showResults ? nothing : html`<div class="widget-adding poll-room">&nbsp;</div>`}
      <footer class="widget-foot">
        ${this.startPoll || showResults ? counted(total, 'vote') : 'Waiting for the owner to start'}
        ${hasOther ? html`<button class="widget-link" @click=${() => this.showScreen(showResults ? false : undefined)}>${other}</button>` : nothing}
      </footer>`;
  }

  /** Begins a new option behind the last one. */
  private writeNext(): void {
    // The open field is closed first. The call then goes to super, since this class's own writeOn
    // would open the first option again.
    this.rewriting.open(undefined);
    super.writeOn();
  }

  private async pickImage(index: number): Promise<void> {
    // The options are compared as text before and after the dialog. If they changed meanwhile,
    // index may belong to another option and the picture is dropped, as it is when nothing was
    // picked or the widget has left the page. Votes are in another text and do not interfere.
    const before = this.pollDataJson;
    const image = await pickMedia(true);
    if (image && this.onPage && this.pollDataJson === before) this.setOptionImage(index, image);
  }
}

function thumbnail(option: Option): unknown {
  const address = addressNow(getOptionImage(option));
  if (!address) return nothing;
  const isVideo = isVideoUrl(address);
  const whole = seenThroughService(address);
  // Runs when the thumbnail fails to load. A video hides the image and leaves the play mark; a
  // picture tries its whole address once. The comparison stops a failing address from being set
  // again and again, and it reads the attribute because the src property would return the resolved
  // address.
  const takeWhole = ({ currentTarget }: Event) => {
    const picture = currentTarget as HTMLImageElement;
    picture.hidden = isVideo;
    if (!isVideo && picture.getAttribute('src') !== whole) picture.src = whole;
  };
  // A successful load shows the image again: lit reuses the element for another address, and the
  // hidden set by an earlier failed video would otherwise remain.
  return html`<button class="poll-picture" aria-label="Show the ${isVideo ? 'video' : 'picture'} of ${textOf(option)}" @click=${() => showMediaModal(address)}>
    <img src=${seenThroughService(getMediaThumbnail(address))} alt="" draggable="false" @error=${takeWhole} @load=${({ currentTarget }: Event) => Object.assign(currentTarget as HTMLElement, { hidden: false })} />
    ${isVideo ? html`<span class="poll-play">${icon('player-play')}</span>` : nothing}
  </button>`;
}

export class QZ_Poll_IDQuickSettings extends WidgetToolbar<QZ_Poll_ID> {
  override controls() {
    // The labels and states follow the first selected poll; the defaults apply when none is
    // selected.
    const { startPoll = false, pollEnded = false, showResults = false } = this.components[0] ?? {};
    return [
      this.accent(),
      this.autoSize(),
      toggleButton(
        startPoll ? 'Stop poll' : 'Start poll',
        { value: startPoll, write: (starts) => this.toggleStartPoll(starts) },
        startPoll ? 'player-stop' : 'player-play',
      ),
      toggleButton(pollEnded ? 'Reopen poll' : 'End poll', { value: pollEnded, write: (ends) => this.togglePollEnded(ends) }, 'flag'),
      toggleButton('Show results', { value: showResults, write: (shows) => this.toggleShowResults(shows) }, 'chart-bar'),
      toolButton('Reset votes', 'restore', () => this.resetVotes()),
    ];
  }

  /**
   * Only stopping asks a question, since it takes the poll away from its voters; for a start,
   * question is false.
   */
  toggleStartPoll(startPoll: boolean): Promise<void> {
    return this.command({
      refusal: 'Only the poll owner can start the poll',
      question: !startPoll && [
        'Are you sure you want to stop this poll? It will go back to edit mode and voting will be disabled.',
        'Stop',
      ],
      // Object.assign returns the poll, so showScreen can follow directly, and it ignores the
      // false that stands in for the second source at a start. Stopping also clears pollEnded, so
      // the next start is open for votes; the votes themselves stay.
      run: (poll) => Object.assign(poll, { startPoll }, !startPoll && { pollEnded: false }).showScreen(undefined),
      done: startPoll && 'Poll started!',
    });
  }

  togglePollEnded(pollEnded: boolean): Promise<void> {
    return this.command({
      refusal: 'Only the poll owner can end the poll',
      question: pollEnded && ['Are you sure you want to end this poll? Users will no longer be able to vote.', 'End'],
      // Without a wish, ending leads to the results, and reopening leads to whichever screen fits
      // the user's vote.
      run: (poll) => Object.assign(poll, { pollEnded }).showScreen(undefined),
    });
  }

  /**
   * This changes only the view in this window, so it needs no command and no ownership. Switching
   * off passes false, which holds the voting screen even for those who have voted.
   */
  toggleShowResults(shows: boolean): void {
    for (const poll of this.components) poll.showScreen(shows);
  }

  resetVotes(): Promise<void> {
    return this.command({
      refusal: 'Only the poll owner can reset votes',
      question: ['Are you sure you want to reset all votes?', 'Reset'],
      // An ended poll opens again with the reset, while startPoll is untouched: a running poll
      // goes on with no votes.
      run: (poll) => {
        poll.clearVotes();
        poll.pollEnded = false;
        poll.showScreen(undefined);
      },
      done: 'Votes have been reset',
    });
  }

  /**
   * Undefined means that there is nothing to ask: the poll has not started and has no votes. Votes
   * left over from a stopped poll still bring up the question.
   */
  protected override warnBeforeReplacing(poll: QZ_Poll_ID): Promise<boolean> | undefined {
    if (!poll.startPoll && poll.tally.size === 0) return undefined;
    const state = poll.startPoll && !poll.pollEnded ? 'This poll is running. ' : '';
    const detail = `${state}The AI's question and options take the place of the present ones, and all votes are reset. Do you want to continue?`;
    return confirm('Warning: Existing Data Will Be Reset', { detail, action: 'Continue', danger: true });
  }
}

export const QZ_Poll_IDSettings = panelWith(QZ_Poll_IDQuickSettings);
