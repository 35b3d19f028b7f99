import { html, render } from 'lit';
import { avatarURL } from '#common/records/people.ts';
import { avatar } from '#common/widgets/avatar.ts';

/** A new chat message in the corner of the window. */
export class Toast {
  private readonly element = Object.assign(document.createElement('div'), {
    id: 'qzTeamChatToast',
    className: 'chat-toast',
    role: 'status',
  });
  private shown: AbortController | undefined;

  /** Shows the message until the user could see it for six seconds. */
  show(creator: string, senderName: string, body: string, onClick: () => unknown): void {
    this.hide();
    this.shown = new AbortController();
    const { signal } = this.shown;
    const click = () => {
      this.hide();
      onClick();
    };
    document.body.append(this.element);
    const name = qz_main.rtc?.memberCollection.data.find(({ userid }) => userid === creator)?.uname ?? senderName;
    const face = avatar({ id: creator, name, picture: avatarURL(creator, 24) });
    render(
      html`<button @click=${click}>${face}<b class="qz-clip">${senderName}</b><span class="message-text">${body}</span></button>`,
      this.element,
    );
    const hideLater = () => setTimeout(() => signal.aborted || this.hide(), 6000);
    if (document.hasFocus()) hideLater();
    else addEventListener('focus', hideLater, { once: true, signal });
  }

  hide(): void {
    this.shown?.abort();
    this.element.remove();
  }
}
