import { html, nothing } from 'lit';
import { userLocale } from '#contract/locale.ts';
import { downloadWithNotice } from '../utils/download.ts';
import { copyText } from '../widgets/copy-text.ts';
import { openDialog } from '../widgets/dialog.ts';
import { notice, shownNotice } from '../widgets/notice.ts';
import { isCutOff, type KeptWork } from './drawer.ts';
import { keepTyped, openDrawer, throwAway } from './typing.ts';

/** Offers the user what they were interrupted in here. What they had left themselves waits in its field. */
export async function offerKept(): Promise<void> {
  await keepTyped();
  const cutOff = (await openDrawer()).filter(isCutOff);
  const [newest] = cutOff;
  // What has just lost its place can go back there as long as its own notice stands.
  if (!newest || cutOff.some(({ name, copied }) => copied && name === shownNotice())) return;
  const reason = cutOff.every(({ isOfOthers }) => isOfOthers) ? newest.name : 'What you were writing is still here';
  notice(reason, { action: 'Show', run: () => void showKept(cutOff), time: 20_000 });
}

/** Shows all that waits in the drawer, and what its user was told of by this `id`, however short that is. */
export async function showAllKept(id: string): Promise<void> {
  await showKept((await openDrawer()).filter((kept) => kept.id === id || isCutOff(kept)));
}

/** The drawer: each thing stays until its user has it elsewhere or throws it away. */
async function showKept(kept: readonly KeptWork[]): Promise<void> {
  let things = kept;
  await openDialog({
    title: 'Not stored yet',
    width: 520,
    // The dialog around the lost field may still be open, and only a question shows above it.
    isQuestion: true,
    body: (dialog) => {
      const remove = ({ id }: KeptWork) => {
        void throwAway(id);
        things = things.filter((thing) => thing.id !== id);
        if (things.length === 0) dialog.close();
        dialog.redraw();
      };
      const sections = things.map((thing) => {
        const { name, words, copied = words, file, date } = thing;
        const take = () => (file ? downloadWithNotice(file, name) : copyText(copied));
        return html`<section class="qz-form" aria-label=${name}>
          <div class="qz-line">
            <span class="qz-clip qz-grow"><b>${name}</b> <small class="qz-quiet">${new Date(date).toLocaleString(userLocale())}</small></span>
            <button class="qz-btn" @click=${() => remove(thing)}>Delete</button>
            <button class="qz-btn is-main" @click=${take}>${file ? 'Download' : 'Copy'}</button>
          </div>
          ${words ? html`<textarea class="qz-field qz-scroll" aria-label="Words" readonly rows="3" .value=${words}></textarea>` : nothing}
        </section>`;
      });
      return html`<div class="qz-form">${sections}</div>`;
    },
    footer: (dialog) => html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Later</button>`,
  });
}
