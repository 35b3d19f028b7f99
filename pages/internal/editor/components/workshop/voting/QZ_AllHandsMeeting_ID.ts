/*
 * Lets people on a page raise a hand for or against one topic, and shows the count and the faces
 * of each side. An answer is admitted or refused first, then goes as a vote into the JSON text of
 * the widget, from which the tally is drawn. Two flags steer it: startPoll opens the voting and
 * pollEnded closes it while keeping the answers. The toolbar changes these flags through commands
 * with a refusal for those who are not the owner, and clears the votes where a new round begins.
 */
import './voting.css';
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { shownAddress } from '#common/media/picture-address.ts';
import { counted } from '#common/utils/amounts.ts';
import { lightenColor } from '#common/utils/colours.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { tallyRules, voterId } from '#contract/rooms/tally.ts';
import { inlineStyle, toggleButton, toolButton, withProperties } from '../../base/kind.ts';
import { owned } from '../base/Owned.ts';
import { face, stateBadge } from '../base/parts.ts';
import { getMemberName, getMemberProfileImage, isAnonymous } from '../base/people.ts';
import { Voting } from '../base/Voting.ts';
import { panelWith } from '../base/WidgetPanel.ts';
import { WidgetToolbar } from '../base/WidgetToolbar.ts';
import { pickMedia, withStorePictures } from './media.ts';

/**
 * The answers lie in handsJson as one list for each side, under the same keys as in the table of
 * answers below.
 */
const hands = {
  text: 'Do we agree?',
  handsJson: '{"up":[],"down":[]}',
  startPoll: false,
  pollEnded: false,
  topicImage: '',
  autoHeight: true,
  esize: { width: 360, height: 240 },
};

/**
 * For each side its label, icon and colour, in the order in which they are taken apart when drawn.
 */
const answers = { up: ['Hand up', 'thumb-up', '#1F9D61'], down: ['Hand down', 'thumb-down', '#D5484B'] } as const;
type Answer = keyof typeof answers;

/** A show of hands on one topic. */
export class QZ_AllHandsMeeting_ID extends withProperties(Voting, hands, owned) {
  override readonly kindTitle = 'Show of hands';
  readonly mergedTexts = ['handsJson'];
  protected readonly rules = tallyRules.QZ_AllHandsMeeting_ID;

  /** The same answer again takes it back. */
  answer(key: Answer): void {
    // A reason whose condition does not hold is passed as false. Without a voter in return,
    // nothing is recorded.
    const by = this.admit(
      'Please login to vote',
      this.pollEnded && 'This vote has ended',
      !this.startPoll && 'Voting has not started yet',
      this.readOnly && 'Voting is disabled',
    );
    // With "up" chosen, answering "up" is sent as a withdrawal, while "down" is sent as a vote for
    // the other side.
    if (by) this.takePart('handsJson', { type: 'vote', by, key, isWithdrawn: this.choice === key });
  }

  /**
   * Someone other than the owner is told why nothing happens; an owner whose vote already runs
   * gets no notice and no second edit.
   */
  startPollAction(): void {
    if (!this.isOwner()) display_ActionIndicator('Only the owner can start');
    if (!this.isOwner() || this.startPoll) return;
    this.edit(() => {
      this.startPoll = true;
    });
    display_ActionIndicator('Voting started!');
  }

  /**
   * No address, whether null or undefined, is kept as an empty text, which draws no picture.
   */
  setImageUrl(url?: string | null): void {
    this.edit(() => {
      this.topicImage = url ?? '';
    });
  }

  sendImage(url: string): void {
    this.setImageUrl(url);
  }

  getStoreExportData(encodedData: unknown, storeTemplateID: string): string | null {
    return withStorePictures(encodedData, storeTemplateID);
  }

  /**
   * Names and pictures of the voters are looked up while drawing, so a change in who is present
   * needs a fresh drawing.
   */
  protected override followPresence(): void {
    this.render();
  }

  /** The picture has a box of its own, so the height is known before it has loaded. */
  protected content(): unknown {
    const picture = shownAddress(this.topicImage);
    const total = this.countOf('up') + this.countOf('down');
    // The owner sees the start button until voting begins. Others read that they wait for the
    // owner, and once it has started everyone sees the number of responses.
    const canStart = !this.startPoll && this.canEdit && this.isOwner();
    return html`${this.heading(stateBadge(this))}
      ${picture ? html`<img class="hands-picture" src=${picture} alt="" draggable="false" />` : nothing}
      <div class="hands-answers">${this.side('up', total)}${this.side('down', total)}</div>
      ${
        canStart
          ? html`<button class="widget-button is-main" @click=${() => this.startPollAction()}>${icon('player-play')}Start voting</button>`
          : html`<footer class="widget-foot">${this.startPoll ? counted(total, 'response') : 'Waiting for the owner to start'}</footer>`
      }`;
  }

  override getState(): string {
    return this.standing(Object.entries(answers).map(([key, [label]]) => [key, label]));
  }

  private side(key: Answer, total: number): unknown {
    const [label, name, color] = answers[key];
    // A side that nobody chose may be missing from the tally, and then counts as an empty list.
    const voters = (this.tally.get(key) ?? []).map(voterId);
    // Shares appear once the vote has ended, and the check of the total avoids dividing by zero.
    // Each side is rounded by itself: 2 of 3 give 67%, while 1 and 7 of 8 give 13% and 88%,
    // together 101.
    const result = this.pollEnded && total > 0 ? html`<small>${Math.round((100 * voters.length) / total)}%</small>` : nothing;
    return html`<div class="hands-side" style="--side: ${color}">
      <button class="hands-answer" aria-label=${label} aria-pressed=${this.choice === key} @click=${() => this.answer(key)}>${icon(name)}<b>${voters.length}</b>${result}</button>
      ${buildAvatarRow(voters, color)}
    </div>`;
  }
}

/**
 * Shows the first voters as faces and the rest as a number: 7 voters with a limit of 5 give five
 * faces and "+2". In anonymous mode each face is drawn without name or picture, though the count
 * stays.
 */
export function buildAvatarRow(userIds: readonly string[], accentColor: string, maxVisible = 5): TemplateResult {
  const avatar = (userId: string) => (isAnonymous() ? face('') : face(getMemberName(userId), getMemberProfileImage(userId)));
  const more = userIds.length - maxVisible;
  return html`<span class="widget-faces" style=${inlineStyle({ '--face': `linear-gradient(135deg, ${accentColor}, ${lightenColor(accentColor, 30)})` })}>
    ${userIds.slice(0, maxVisible).map(avatar)}${more > 0 ? html`<span class="widget-face is-more">+${more}</span>` : nothing}
  </span>`;
}

export class QZ_AllHandsMeeting_IDQuickSettings extends WidgetToolbar<QZ_AllHandsMeeting_ID> {
  override controls() {
    // The buttons show the state of the first selected component; the defaults serve when there is
    // none.
    const { startPoll = false, pollEnded = false, topicImage } = this.components[0] ?? {};
    return [
      this.borderToggle(),
      this.autoSize(),
      toolButton('Topic picture', 'photo', async () => this.showPicture(await pickMedia())),
      topicImage && toolButton('Remove picture', 'photo-off', () => this.showPicture('')),
      toggleButton(
        startPoll ? 'Stop voting' : 'Start voting',
        { value: startPoll, write: (starts) => this.toggleStartPoll(starts) },
        startPoll ? 'player-stop' : 'player-play',
      ),
      toggleButton(
        pollEnded ? 'Reopen (Allow Voting Again)' : 'End Show of Hands',
        { value: pollEnded, write: (ends) => this.toggleEndPoll(ends) },
        'flag',
      ),
      toolButton('Reset responses', 'restore', () => this.resetHands()),
    ];
  }

  /**
   * Starting needs no question. Stopping asks first, because it returns to the state before the
   * vote and clears the responses.
   */
  toggleStartPoll(startPoll: boolean): Promise<void> {
    return this.command({
      refusal: 'Only the owner can start/stop',
      question: !startPoll && ['Are you sure you want to stop? It will go back to edit mode and all responses will be cleared.', 'Stop'],
      run: (vote) => {
        vote.startPoll = startPoll;
        // Also lifts pollEnded, so a vote stopped after its end can be started again and take
        // answers.
        if (!startPoll) startAfresh(vote);
      },
      done: startPoll && 'Voting started!',
    });
  }

  /**
   * Ending sets just the flag, so the responses stay and their shares appear. Reopening begins a
   * new round with no responses; startPoll is untouched, so a started vote takes answers again at
   * once.
   */
  toggleEndPoll(ends: boolean): Promise<void> {
    return this.command({
      refusal: 'Only the owner can end voting',
      question: ends && ['Are you sure you want to end? Users will no longer be able to vote.', 'End'],
      run: (vote) => (ends ? Object.assign(vote, { pollEnded: true }) : startAfresh(vote)),
    });
  }

  /**
   * Leaves startPoll as it is: a running vote goes on from zero, and an ended one is open again.
   */
  resetHands(): Promise<void> {
    return this.command({
      refusal: 'Only the owner can reset',
      question: ['Are you sure you want to reset all responses?', 'Reset'],
      run: startAfresh,
      done: 'All responses have been reset',
    });
  }

  /**
   * Undefined changes nothing, while an empty text removes the picture, so the two must not be
   * treated alike.
   */
  private showPicture(url: string | undefined): void {
    if (url !== undefined) this.edit((vote) => vote.setImageUrl(url));
  }
}

/**
 * Clears the responses and the end together, since an ended vote admits no new answers. Whether
 * voting has started is left to the caller.
 */
function startAfresh(vote: QZ_AllHandsMeeting_ID): void {
  vote.clearVotes();
  vote.pollEnded = false;
}

export const QZ_AllHandsMeeting_IDSettings = panelWith(QZ_AllHandsMeeting_IDQuickSettings);
