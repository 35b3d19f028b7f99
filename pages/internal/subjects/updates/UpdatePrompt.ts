/*
 * Tells the user of a newer version of the desktop app in a dialog that opens as soon as the
 * prompt is constructed. The text and the buttons are worked out from the current stage at each
 * drawing, and show() moves an open prompt to another stage. The buttons hand the actual work to
 * `main`, which reports the course of a restart back through show().
 */
import { html, nothing, type TemplateResult } from 'lit';
import { shared } from '#common/shell.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';

/**
 * The first three stages offer a restart, the last two a download.
 */
type Stage = 'ready' | 'restarting' | 'postponed' | 'failed' | 'outdated';

/** The dialog that offers a newer version: by a restart where it lies ready, else as a download. */
export class UpdatePrompt {
  /**
   * The check of the update feed reads this, so as not to open a second prompt over this one.
   */
  isOpen = true;
  private dialog: Dialog<void> | undefined;

  constructor(
    private readonly main: { installDesktopUpdate(): unknown; openDesktopUpdate(): unknown },
    private stage: Stage,
    private readonly current: string,
    private readonly latest: string,
  ) {
    // The title is chosen once, from the first stage, while body and footer are functions and
    // follow later stages.
    const closed = openDialog({
      title: stage === 'outdated' ? 'Version alert' : 'Update ready',
      width: 440,
      body: () => html`<span role="status">${this.text()}</span>`,
      footer: (dialog) => this.buttons(dialog),
    });
    void closed.then(() => {
      this.isOpen = false;
    });
  }

  show(stage: Stage): void {
    this.stage = stage;
    // Before the footer has been drawn there is no dialog to redraw; the stage is stored and shown
    // by that first drawing.
    this.dialog?.redraw();
  }

  private text(): string {
    const { current, latest } = this;
    switch (this.stage) {
      case 'outdated':
        return `Your desktop app is outdated (version ${current}, new version ${latest}). Update to the latest version for new features and bug fixes.`;
      case 'postponed':
        return `A project with unsaved changes is still open. Save it, then restart to get version ${latest}.`;
      case 'failed':
        return `Version ${latest} could not be installed. You can download and install it yourself.`;
      // Covers 'ready' and 'restarting': during a restart only the button changes.
      default:
        return `Version ${latest} has been downloaded (you have ${current}) and will be installed when you restart. Save your work before restarting.`;
    }
  }

  /** "Later" has the focus: the dialog comes unasked, perhaps while the user types. */
  private buttons(dialog: Dialog<void>): TemplateResult {
    // The footer is where the prompt gets hold of its dialog, which show() and the download button
    // need.
    this.dialog = dialog;
    const later = html`<button class="qz-btn is-large" autofocus @click=${() => dialog.close()}>Later</button>`;
    return html`${later}${this.stage === 'failed' || this.stage === 'outdated' ? this.downloadButton() : this.restartButton()}`;
  }

  private restartButton(): TemplateResult {
    // A second click cannot ask for the installation again while one is under way; 'postponed'
    // enables the button once more.
    const isRestarting = this.stage === 'restarting';
    return html`<button class="qz-btn is-main is-large" ?disabled=${isRestarting} @click=${() => this.main.installDesktopUpdate()}>
      ${isRestarting ? 'Restarting…' : 'Restart now'}
    </button>`;
  }

  private downloadButton(): unknown {
    const download = () => {
      void this.main.openDesktopUpdate();
      this.dialog?.close();
    };
    const label = this.stage === 'failed' ? 'Download' : 'Update';
    // Without a download host, "Later" is the only button.
    return shared.release.downloadHost ? html`<button class="qz-btn is-main is-large" @click=${download}>${label}</button>` : nothing;
  }
}
