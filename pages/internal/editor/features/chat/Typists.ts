import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { TypingReport } from '#contract/rooms/chat.ts';

/** The members who are writing a message. */
export class Typists {
  private readonly others = new Map<string, { name: string; timer: number }>();
  /** When the others were last told that the user types; never, once they were told that it has ended. */
  private typingSentAt = Number.NEGATIVE_INFINITY;

  constructor(private readonly changed: () => void) {}

  get text(): string {
    const names = [...this.others.values()].map(({ name }) => name);
    if (names.length > 2) return 'Several people are typing...';
    return names.length > 0 ? `${names.join(' and ')} ${names.length > 1 ? 'are' : 'is'} typing...` : '';
  }

  sendTypingState(typing: boolean): void {
    if (typing ? Date.now() - this.typingSentAt < 2500 : !Number.isFinite(this.typingSentAt)) return;
    this.typingSentAt = typing ? Date.now() : Number.NEGATIVE_INFINITY;
    const { username: creator, firstName: creatorFirstName } = QZ_UserSession.getUser();
    qz_main.rtc?.sendChatMsg('teamchattyping', { creator, creatorFirstName, typing });
  }

  receiveTypingState({ creator, creatorFirstName, typing }: Partial<TypingReport>): void {
    if (!creator || QZ_UserSession.isUser(creator)) return;
    clearTimeout(this.others.get(creator)?.timer);
    const expire = () => this.receiveTypingState({ creator });
    if (typing) this.others.set(creator, { name: creatorFirstName || creator, timer: window.setTimeout(expire, 4000) });
    else this.others.delete(creator);
    this.changed();
  }
}
