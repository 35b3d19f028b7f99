/*
 * Lets the user pair the board with a bridge program by typing a code. Opening hands the dialog
 * two callbacks, which build body and footer from the state of the shared link and from the last
 * problem. A submitted code is either refused here with a message or passed on to the link. The
 * dialog polls nothing: whoever changes the link has to call the status update, which redraws.
 */
import './own-agent.css';
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import type { AgentLink } from './AgentLink.ts';

/** The dialog in which the user types the code that the bridge program has printed. It shows how far the connection is. */
export class PairingDialog {
  private dialog: Dialog<void> | undefined;
  private problem = '';

  constructor(private readonly link: AgentLink) {}

  async open(): Promise<void> {
    // While one dialog stands, a second call returns at once. The handle is set when the body is
    // first built and cleared after the wait below, so the user can open it again later.
    if (this.dialog) return;
    this.problem = '';
    await openDialog({
      title: 'Connect your own agent',
      width: 440,
      body: (dialog) => {
        this.dialog = dialog;
        return this.body();
      },
      footer: (dialog) =>
        this.link.status === 'connected'
          ? html`<button class="qz-btn is-main" @click=${() => dialog.close()}>Done</button>`
          : html`<button class="qz-btn is-main" @click=${() => this.submitCode()}>Pair</button>`,
    });
    this.dialog = undefined;
  }

  updateDialogStatus(): void {
    if (this.link.status === 'connected') this.problem = '';
    this.dialog?.redraw();
  }

  /** Shows a problem under the code, which can be typed over at once, and as a notice. */
  showPairError(message: string): void {
    this.problem = message;
    this.dialog?.redraw();
    if (!message) return;
    display_ActionIndicator(message);
    // The box is looked up when the timer fires, not before, so a dialog that has closed or turned
    // live meanwhile just yields null. Selecting the text lets the next keystroke replace the
    // wrong code.
    setTimeout(() => {
      const box = codeBox();
      box?.focus();
      box?.select();
    }, 100);
  }

  submitCode(): void {
    const { link } = this;
    link.isWanted = true;
    const code = codeBox()?.value.trim() ?? '';
    // An empty box is refused whatever the link does. With a code, an open link gives false, which
    // becomes '' below and clears the old problem; a closed link gives the notConnected text, and
    // may then be started so that the next try can succeed.
    const refusal = code ? !link.isOpen && notConnected : 'Enter the pairing code shown in your bridge terminal.';
    this.showPairError(refusal || '');
    if (!refusal) void link.pair(code);
    else if (code && link.isEnabled && !link.hasSocket) link.start();
  }

  private body(): unknown {
    const { problem, link } = this;
    const { text, isLive = false } = statusOf(link);
    const pairing = html`<p>
        Veka and the AI of this board then work with a model or an agent of this computer. Start the bridge in a terminal with
        <code>quazel-bridge</code>, and enter the code it prints.
      </p>
      <label class="qz-label"
        >Pairing code
        <input data-private
          id="qzAgentBridgeCodeInput"
          class="qz-field"
          inputmode="numeric"
          autocomplete="off"
          maxlength="40"
          autofocus
          aria-describedby="qzAgentBridgeDialogError"
      /></label>`;
    // Once connected, the code box is left out, so codeBox() finds null from then on.
    return html`<div id="qzAgentBridgeDialog" class="own-agent">
      ${isLive ? nothing : pairing}
      <p id="qzAgentBridgeDialogError" class="qz-error" role="alert" ?hidden=${!problem}>${problem}</p>
      <p id="qzAgentBridgeDialogStatus" class=${isLive ? 'is-live' : 'qz-quiet'} role="status">${isLive ? icon('check') : nothing}${text}</p>
    </div>`;
  }
}

const notConnected = 'Not connected to the local bridge. Start it in a terminal with quazel-bridge, then enter the code it prints.';

const codeBox = () => document.querySelector<HTMLInputElement>('#qzAgentBridgeCodeInput');

function statusOf({ status, isEnabled }: AgentLink): { text: string; isLive?: boolean } {
  if (status === 'connected') return { text: 'Connected. Your local agent is live on this board.', isLive: true };
  if (status === 'pairing') return { text: 'Bridge found. Enter the pairing code above.' };
  return { text: status === 'connecting' || isEnabled ? 'Waiting for the bridge to start...' : '' };
}
