/*
 * Builds the controls that the editor shows for a selected prototype: a panel, a toolbar with the
 * prompt field, and the menu and dialogs that both share. Controls appear only when exactly one
 * prototype is selected. What the user chooses goes back through methods of the prototype, such as
 * setDevice, showLink and change, while the dialogs keep their drafts in local variables until
 * they are confirmed.
 */
import { html } from 'lit';
import { icon } from '#common/icons.ts';
import { QZ_EmbedUtils } from '#common/media/QZ_EmbedUtils.ts';
import { projectShareURL } from '#common/utils/addresses.ts';
import { isCopied } from '#common/utils/clipboard.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { checkBox, toolButton } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import type { MenuItem } from '#common/widgets/menu.ts';
import { alert, askText } from '#common/widgets/questions.ts';
import { writeHash } from '#contract/address-hash.ts';
import { DEVICES, type DeviceType } from '#contract/powerups/prototype.ts';
import type { GeneratingRequest } from '../../components/base/GeneratingToolbar.ts';
import { menuTool, PowerUpPanel, PowerUpToolbar, wideMenuButton } from '../base/PowerUpToolbar.ts';
import type { QZ_PrototypeLite_ID } from './QZ_PrototypeLite_ID.ts';

/**
 * Built anew at each drawing of the controls, so the tick and the way back match the present
 * record.
 */
function menuOf(prototype: QZ_PrototypeLite_ID): MenuItem[] {
  const { device, isOutside, record } = prototype;
  const devices = Object.entries(DEVICES).map(([type, { label }]) => ({
    label,
    checked: type === device,
    run: () => prototype.setDevice(type as DeviceType),
  }));
  // An empty link takes the outside prototype away. It is offered only while one is shown and a
  // generated prototype exists to return to.
  const back = { label: 'Show the generated prototype', run: () => prototype.showLink('') };
  return [
    ...devices,
    'line',
    { label: 'Wireframes that it is made from…', icon: 'app-window', run: () => void chooseFrames(prototype) },
    { label: 'Show a Figma prototype…', icon: 'brand-figma', run: () => void askForLink(prototype) },
    ...(isOutside && record.pointer ? [back] : []),
    'line',
    { label: 'Export to code', icon: 'code', run: () => void prototype.exportToCode() },
  ];
}

async function askForLink(prototype: QZ_PrototypeLite_ID): Promise<void> {
  const { figmaUrl = '' } = prototype.record;
  const address = await askText('Show a Figma prototype', { label: 'Link', value: figmaUrl, action: 'Show' });
  // An emptied field changes nothing. The menu entry for the generated prototype is the way to
  // remove a link.
  if (!address) return;
  if (QZ_EmbedUtils.getEmbedTypeFromURL(address) === 'figma') prototype.showLink(address);
  else await alert('This is no link to a Figma prototype.');
}

/** Ticked frames become the screens of what is generated next, in the order of their ticks. */
async function chooseFrames(prototype: QZ_PrototypeLite_ID): Promise<void> {
  const { frames, record } = prototype;
  // References to frames that are no longer listed are dropped here, since they would have no box
  // to untick. A Set keeps the order of insertion, so stored references [a, gone, b] start as a,
  // b.
  const chosen = new Set((record.frameRefs ?? []).filter((cid) => frames.some((frame) => frame.cid === cid)));
  // Unticking a and ticking it again moves it behind b, because a deleted entry is added at the
  // end.
  const tick = (cid: string) => ({ value: chosen.has(cid), write: (isOn: boolean) => void (isOn ? chosen.add(cid) : chosen.delete(cid)) });
  const isDone = await openDialog<boolean>({
    title: 'Wireframes that it is made from',
    width: 420,
    body: () =>
      frames.length > 0
        ? html`<div class="qz-form">${frames.map(({ cid, title }) => checkBox(title, tick(cid)))}</div>`
        : html`<p>This board has no wireframes yet.</p>`,
    footer: (dialog: Dialog<boolean>) => html`<button class="qz-btn is-main is-large" @click=${() => dialog.close(true)}>Done</button>`,
  });
  // The set is only a draft: the record is written when Done has closed the dialog with true. An
  // empty choice is stored as an empty list.
  if (isDone) prototype.change('setrecord', { frameRefs: [...chosen] });
}

/**
 * A board that is opened as a file has no address to share, and a prototype that is not made has
 * nothing to show.
 */
const canShare = (prototype: QZ_PrototypeLite_ID): boolean => prototype.isMade && !qz_main.FILEMODE;

/** The address under which the board opens with the prototype alone. */
function share({ cid, editor }: QZ_PrototypeLite_ID): Promise<unknown> {
  // Any fragment that the project address already has is cut off, so that the one written here is
  // the only one.
  const address = projectShareURL().split('#')[0] + writeHash({ page: editor.page?.eid, focus: cid });
  const place = qz_main.IDEAMODE ? 'board' : 'project';
  let text = 'Copy';
  const copy = async (dialog: Dialog<void>) => {
    // Leaves the link selected in its field, so it can still be copied by hand if the clipboard
    // refuses.
    document.querySelector<HTMLInputElement>('.prototype-link')?.select();
    if (!(await isCopied(address))) return display_ActionIndicator('The link could not be copied');
    // The label lives in this closure, so the dialog has to be redrawn for a change to show. After
    // 1.5 seconds it goes back to Copy.
    text = 'Copied';
    dialog.redraw();
    setTimeout(() => {
      text = 'Copy';
      dialog.redraw();
    }, 1500);
  };
  return openDialog<void>({
    title: 'Share this prototype',
    width: 460,
    body: () =>
      html`<span class="qz-field"><input class="prototype-link" aria-label="Link" readonly .value=${address} /></span>
        <p class="qz-quiet">Opens the ${place} with the prototype alone, for everybody who may see the ${place}.</p>`,
    footer: (dialog) =>
      html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Close</button>
        <button class="qz-btn is-main is-large" @click=${() => copy(dialog).catch(() => {})}>${text}</button>`,
  });
}

/**
 * Gives the first only when there is no second, so several selected prototypes yield undefined
 * just as none does.
 */
const only = (first: QZ_PrototypeLite_ID | undefined, other: QZ_PrototypeLite_ID | undefined) => (other ? undefined : first);

export class QZ_PrototypeLite_IDSettings extends PowerUpPanel<QZ_PrototypeLite_ID> {
  override controls() {
    const prototype = only(this.components[0], this.components[1]);
    if (!prototype) return [];
    const link = html`<button class="qz-btn is-wide" @click=${() => share(prototype)}>${icon('share')}Share this prototype</button>`;
    return [wideMenuButton('Prototype menu', menuOf(prototype)), canShare(prototype) ? link : ''];
  }
}

const examples = [
  'An app to book a table in a restaurant',
  'A shop for second-hand bikes, from the search to the payment',
  'The sign-up of a fitness app, with a choice of goals',
];

export class QZ_PrototypeLite_IDQuickSettings extends PowerUpToolbar<QZ_PrototypeLite_ID> {
  protected override readonly examples = examples;

  /**
   * Unlike the bar over an opened prototype, the steps here stop at both ends: with three screens
   * at index 0 the place reads 1 / 3 and Previous is inert.
   */
  override controls() {
    const prototype = only(this.components[0], this.components[1]);
    if (!prototype) return [];
    const { view, editor } = prototype;
    const { screenIndex: index, screenCount: count } = view;
    const step = (label: string, icon: 'chevron-left' | 'chevron-right', to: string, disabled: boolean) =>
      html`<span ?inert=${disabled} class=${disabled ? 'is-off' : ''}>${toolButton(label, icon, () => view.navigate(to))}</span>`;
    // A function, so the three parts are only built when the conditions below let them show.
    const slider = () => [
      step('Previous screen', 'chevron-left', 'prev', index === 0),
      html`<span class="prototype-place">${index + 1} / ${count}</span>`,
      step('Next screen', 'chevron-right', 'next', index === count - 1),
    ];
    return [
      count > 1 && !editor.VIEWER && !editor.focusMode && slider(),
      prototype.canSelect() && toolButton('Select to edit', 'click', () => prototype.startSelectFromSettings()),
      canShare(prototype) && toolButton('Share', 'share', () => void share(prototype)),
      menuTool('Prototype menu', 'device-mobile', menuOf(prototype)),
    ];
  }

  /** Frames say enough without a word. */
  override genTextExec(): void {
    const [prototype] = this.components;
    const field = this.element.querySelector('input');
    // Has to be written into the field before super runs. A field with only spaces counts as
    // empty, and a prototype without frames gets no words, so its prompt stays missing.
    if (field && !field.value.trim() && (prototype?.record.frameRefs ?? []).length > 0) field.value = 'Make these wireframes clickable';
    super.genTextExec();
  }

  /**
   * Only conversions take the inherited way. Everything else goes to the prototype's own request,
   * whose second argument tells a change of the existing pages from a new making.
   */
  protected override async send(prototype: QZ_PrototypeLite_ID, ...request: GeneratingRequest): Promise<unknown> {
    const [{ type }, prompt, signal] = request;
    if (type === 'convertai') return super.send(prototype, ...request);
    return prototype.request(prompt, type === 'modifyai', this.requestFields(prompt, false), signal);
  }
}
