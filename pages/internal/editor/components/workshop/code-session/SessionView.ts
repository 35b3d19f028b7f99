/*
 * Shows a shared session through the general conversation view and turns what the user does there
 * into session actions. `show` rebuilds the cards from the session state, while the queue, the
 * menu and the pinned items are supplied by functions that the view is given. Actions go one way,
 * through `act` to the session, and their effects come back only through its state. So `show` has
 * to run after a change for the cards to follow.
 */
import { html, nothing } from 'lit';
import { guard } from 'lit/directives/guard.js';
import { icon } from '#common/icons.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { confirm } from '#common/widgets/questions.ts';
import type { QueuedPrompt, Session, SessionItem } from '#contract/powerups/code-session/record.ts';
import { type Card, Conversation } from '#subjects/assistant/Conversation.ts';
import { ConversationView } from '#subjects/assistant/ConversationView.ts';
import { SessionItems } from './items.ts';
import { PromptMenu } from './PromptMenu.ts';
import type { QZ_ClaudeCodeSession_ID } from './QZ_ClaudeCodeSession_ID.ts';
import type { SessionAction } from './SharedSession.ts';

/** The conversation with the agent. It is Veka's, with what a coding agent does between the words. */
export class SessionView {
  /**
   * Both callbacks do nothing: the entries come from the session in `show`, and prompts leave
   * through `submit`.
   */
  private readonly conversation = new Conversation(
    async () => undefined,
    () => {},
  );
  /**
   * This and `redraw` are handed on by value while the fields below are set up, so they must stay
   * above them. `view` comes last and is therefore only read inside functions.
   */
  private readonly act = (action: SessionAction): void => this.component.session.act(action);
  private readonly redraw = (): void => this.view.redraw();
  readonly items = new SessionItems({ context: () => this.component.context(), act: this.act, redraw: this.redraw });
  private readonly menu = new PromptMenu({
    box: () => this.view.box,
    commands: () => this.component.session.live?.commands ?? [],
    boardItems: () => this.component.boardItems(),
    pin: (c) => this.act({ a: 'context-add', c }),
    redraw: this.redraw,
  });
  readonly view: ConversationView = new ConversationView(this.conversation, {
    mark: crypto.randomUUID(),
    send: () => this.submit(),
    escape: () => this.component.leaveField(),
    press: (event) => this.menu.press(event),
    greeting: () => this.component.greeting(),
    above: () => [this.queue(), this.menu.drawMenu()],
    attached: () => this.pinned(),
    canAsk: () => this.canAsk,
  });

  constructor(public component: QZ_ClaudeCodeSession_ID) {
    this.view.list.ariaLabel = 'Coding session';
  }

  get canAsk(): boolean {
    const { readonly, hostOnline, engineHere } = this.component.context();
    const { mode, status } = this.component.session.readState();
    // Asking needs a started session that has not ended, and an agent within reach: an engine
    // here, or a host who is online. A running agent is no obstacle, since prompts can wait in the
    // queue.
    return !readonly && mode !== undefined && status !== 'new' && status !== 'ended' && (engineHere || hostOnline);
  }

  /** Draws the session after anything has happened. */
  show(): void {
    const session = this.component.session.readState();
    const { entries } = this.conversation;
    // Refills the same array instead of assigning a new one, because the view holds the
    // conversation that it belongs to.
    entries.splice(0, entries.length, ...session.items.map((item) => this.cardOf(item, session)));
    this.view.box.hint = 'Ask for something. "/" for commands, "@" for things on the board';
    this.view.showNews();
  }

  submit(): void {
    const { box } = this.view;
    const text = box.text.trim();
    if (!text) return;
    this.act({ a: 'prompt', text, mentions: this.menu.takeMentions(text) });
    box.text = '';
    this.view.following.rejoin();
    this.redraw();
  }

  private cardOf(item: SessionItem, session: Session): Card {
    const { readonly: isReadonly, canAnswerPermissions } = this.component.context();
    // What is picked in an open question is no part of the session.
    const isAsked = item.k === 'ask' && item.state === 'open';
    // A tool without a result depends on the status of the session. When that goes from "running"
    // to "ended", such a card is drawn again, while a finished tool keeps the empty text and is
    // left alone.
    const state = item.k === 'tool' && item.ok === null ? session.status : '';
    const draw = () => this.items.itemView(item, session);
    return {
      kind: 'card',
      key: item.id,
      // `guard` draws again only when one of these values is no longer identical to the last one,
      // which spares a long conversation. Anything else that a card comes to depend on belongs in
      // this list, or the card keeps its old look. An open question bypasses it, as its picks
      // would change none of the values.
      draw: () => (isAsked ? draw() : guard([item, state, isReadonly, canAnswerPermissions], draw)),
    };
  }

  private queue(): unknown {
    const { isHost, me, readonly: isReadonly } = this.component.context();
    const { queue, host } = this.component.session.readState();
    const row = ({ id: qid, by, text, approved }: QueuedPrompt) => {
      // Only an explicit false waits for consent; a prompt with no such mark is shown as "Next".
      const isWaiting = approved === false;
      const approve = html`<button class="qz-btn" @click=${() => this.act({ a: 'approve', qid })}>Approve</button>`;
      // Both labels withdraw the prompt. People are compared by key, since names may be alike.
      const remove = toolButton(isHost && by.key !== me.key ? 'Decline' : 'Remove', 'x', () => this.act({ a: 'withdraw', qid }));
      return html`<li>
        <span class="qz-grow"><b>${by.name}</b> ${text}<small>${isWaiting ? `Waits for ${isHost ? 'your approval' : host?.name}` : 'Next'}</small></span>
        ${isWaiting && isHost && !isReadonly ? approve : nothing}${!isReadonly && (isHost || by.key === me.key) ? remove : nothing}
      </li>`;
    };
    return queue.length > 0 ? html`<ul class="code-queue" aria-label="Waiting prompts">${queue.map(row)}</ul>` : nothing;
  }

  private pinned(): unknown {
    const { context } = this.component.session.readState();
    return context.map(({ cid, label }) => {
      const remove = toolButton(`Remove ${label}`, 'x', () => this.act({ a: 'context-remove', cid }));
      return html`<span class="qz-tag assistant-attached">${icon('pin')}<span class="qz-clip">${label}</span>${remove}</span>`;
    });
  }

  /** The host ends it for everybody. */
  async end(): Promise<void> {
    // Nothing is sent unless the user confirms. If the agent runs in another window, `act` passes
    // the wish on or keeps it until the agent is back.
    if (await confirm('End this session?', { action: 'End session', detail: 'The agent stops. What was said stays on the board.' }))
      this.act({ a: 'end' });
  }
}
