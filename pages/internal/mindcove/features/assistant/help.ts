/*
 * Turns a fixed table into menu entries, each opening a dialog that shows a video above its
 * description. The entries are built once, when the module loads, while a dialog's content is made
 * only when its entry is run.
 */
import { html } from 'lit';
import { openDialog } from '#common/widgets/dialog.ts';
import { helpVideo } from '#common/widgets/help-video.ts';
import type { MenuItem } from '#common/widgets/menu.ts';

/** Label, video, title and description. */
const helps = [
  [
    'Documents',
    'convert-document',
    'Convert Documents to Visual Board',
    'Convert meeting notes, PRDs, meeting transcripts and markdown files into visual boards with AI.',
  ],
  [
    'Images',
    'convert-image',
    'Convert Images to Visual Board',
    'Convert screenshots, handwritten notes and diagrams into visual boards with AI.',
  ],
  [
    'Whiteboard photos',
    'convert-whiteboard',
    'Convert Whiteboard to Visual Board',
    'Convert photos of real whiteboards into digital visual boards with AI.',
  ],
] as const;

/** The help entries that explain what Veka makes of an attached file, by its kind. */
export const helpItems: MenuItem[] = helps.map(([label, video, title, description]) => ({
  label,
  // `void` drops what openDialog returns, so the menu gets nothing from run to wait for or handle.
  run: () =>
    void openDialog({
      title,
      width: 460,
      body: () => html`${helpVideo(`mindcove/inapphelp/${video}.webm`)}<p>${description}</p>`,
      footer: (dialog) => html`<button class="qz-btn is-main is-large" autofocus @click=${() => dialog.close()}>Close</button>`,
    }),
}));
