/*
 * Puts a clickable prototype on the board and has the AI make or change it. The record in
 * `prototypeData` points to the screens that the service stores, or holds a link to a design tool,
 * which goes first. Each drawing lets `PrototypeView` follow the address that results, and the
 * view calls back here for keys, zooming, picked elements and questions to the AI. A wish goes
 * through `request` to the AI source, and `sendGenText` puts the stored answer into the record.
 * What belongs together, such as device and size, changes within one `QZ_ChangeManager.edit`, so
 * that one undo takes it back.
 */
import type { NamesStored } from '../../model/saved/new-ids.ts';
import '../artifact/artifact.css';
import './prototype.css';
import { html, nothing } from 'lit';
import { withFrameKey } from '#common/frame-key.ts';
import { QZ_EmbedUtils } from '#common/media/QZ_EmbedUtils.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { offersAI, requireAI } from '#common/utils/ai.ts';
import type { Box } from '#common/utils/geometry.ts';
import { encodedJSON } from '#contract/powerups/document.ts';
import {
  DEVICES,
  type DeviceType,
  deviceFromFrames,
  isDevice,
  type PickedElement,
  type PrototypePointer,
  type PrototypeRecord,
  prototypeChanges,
  prototypePath,
  readPrototype,
} from '#contract/powerups/prototype.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { aiSource } from '../../components/base/ai-source.ts';
import { askingToolbar, jobs } from '../../components/base/converting.ts';
import { closeToolbarOf } from '../../components/base/GeneratingToolbar.ts';
import { withProperties } from '../../components/base/kind.ts';
import { Framed } from '../artifact/Framed.ts';
import { tend } from '../artifact/tending.ts';
import { powerUpFont } from '../base/PowerUp.ts';
import { TITLEBAR } from '../base/TitleBar.ts';
import { askForChange, type Wish } from './edit-element.ts';
import { exportCode } from './export-code.ts';
import { gatherFrames, listWireframeFrames } from './frames.ts';
import { navigation } from './navigation.ts';
import { type PrototypeOwner, PrototypeView } from './PrototypeView.ts';
import { friendlyPrototypeError } from './problems.ts';

export { QZ_PrototypeLite_IDQuickSettings, QZ_PrototypeLite_IDSettings } from './panels.ts';

/**
 * The height includes the title bar, so that what remains below it is exactly the screen of the
 * device.
 */
const prototype = {
  text: '',
  prototypeData: '',
  deviceType: 'mobile' as string,
  ...powerUpFont(),
  esize: { width: DEVICES.mobile.w as number, height: DEVICES.mobile.h + TITLEBAR },
};

/** What the service says of a prototype that it has stored. */
interface Answer {
  /**
   * The values come from outside and are of unknown type; `sendGenText` and `pointerOf` check or
   * convert them before they are stored.
   */
  readonly [field: `prototype${string}`]: unknown;
  readonly deviceType?: unknown;
}

/** A prototype of several screens that one can click through. The AI makes it from words, or from frames of the same board. */
export class QZ_PrototypeLite_ID
  extends withProperties(Framed<PrototypeRecord, typeof prototypeChanges>, prototype)
  implements PrototypeOwner, NamesStored
{
  override readonly kindTitle = 'Prototype';
  override readonly kindIcon = 'device-mobile';
  /** `text` is only a title. */
  override readonly hiddenControls = ['text'];
  readonly mergedTexts = ['prototypeData'] as const;
  readonly changes = prototypeChanges;
  readonly view = new PrototypeView(this);
  /** Presses pick elements, which the AI then changes. */
  isSelecting = false;
  /**
   * Why the last attempt failed. It is set only while there is no prototype to show, and cleared
   * by Close or by the next attempt.
   */
  private problem = '';

  protected read(value: unknown): PrototypeRecord {
    return readPrototype(value);
  }

  /** What cannot be read is empty. */
  override readText(text: string): PrototypeRecord {
    try {
      return readPrototype(encodedJSON.read(text));
    } catch {
      return {};
    }
  }

  get record(): PrototypeRecord {
    return this.document ?? {};
  }

  /**
   * The record goes first, then the component's own property. A name that is no known device falls
   * back to `mobile`, so `DEVICES[this.device]` finds a size.
   */
  get device(): DeviceType {
    const { deviceType } = this;
    return this.record.deviceType ?? (isDevice(deviceType) ? deviceType : 'mobile');
  }

  /**
   * Without a path the result stays empty and gets no frame key; `canSelect` and `getPlayInfo`
   * rely on that to tell that nothing is stored.
   */
  getPrototypeURL({ pointer } = this.record): string {
    const path = prototypePath(pointer);
    return path && withFrameKey(`${QZ_Global.getNodeServerURL()}/${path}`);
  }

  /**
   * A link hides the stored prototype but does not remove its pointer, which is why that one can
   * show again once the link is gone.
   */
  getDisplayURL(record = this.record): string {
    const { figmaUrl } = record;
    return figmaUrl ? QZ_EmbedUtils.generateEmbedURL('figma', figmaUrl) : this.getPrototypeURL(record);
  }

  get isMade(): boolean {
    return this.getDisplayURL() !== '';
  }

  get isOutside(): boolean {
    return this.record.figmaUrl !== undefined;
  }

  override getSaidContent(): unknown {
    // While a link shows, the stored screens are not what the user sees, so they are left out.
    // Otherwise `home.html` and `sign-up.html` are told as `Screens: home, sign up`, on a line
    // below the title.
    const screens = this.isOutside ? [] : (this.record.pointer?.screens ?? []);
    const names = screens.map((file) => file.replace(/\.html$/, '').replaceAll('-', ' ')).join(', ');
    return [this.text, names && `Screens: ${names}`].filter(Boolean).join('\n');
  }

  override getGuidelineObject(): Box {
    // Leaves out the title bar: the top moves down by its height and the bottom edge stays where
    // it is.
    const { x, y, width, height } = this;
    return { x, y: y + TITLEBAR, width, height: height - TITLEBAR };
  }

  /** What plays it elsewhere needs. */
  getPlayInfo({ test = false }: { readonly test?: boolean } = {}) {
    // A linked prototype has no address of the service, so there is nothing to play and the answer
    // is null.
    const url = this.isOutside ? '' : this.getPrototypeURL();
    if (!url) return null;
    // A size that is missing or not a number counts as 0. If width or height is not above 0 once
    // the title bar is taken off, the size of the device is used for both.
    const [width, height] = [Math.trunc(this.width) || 0, (Math.trunc(this.height) || 0) - TITLEBAR];
    const { w, h } = DEVICES[this.device];
    const size = width > 0 && height > 0 ? { width, height } : { width: w, height: h };
    // The mark for a test is joined with `&`, which needs an address that already has a query.
    return { url: test ? `${url}&qztest=1` : url, ...size, device: this.device };
  }

  /** A copy is made of the copied frames, and shows the same version until it is changed. */
  withStoredNames(property: string, before: string, renewed: string): string | undefined {
    if (property !== 'prototypeData') return undefined;
    // All but the pointer comes from the renewed text. The pointer names what the service has
    // stored, so renewed ids in it would lead to nothing.
    return encodedJSON.write({ ...this.readText(renewed), pointer: this.readText(before).pointer });
  }

  // The drawing
  protected content(): unknown {
    const { view, isGenerating, problem } = this;
    // Runs with each drawing, but an open frame loads again only when its address has changed.
    view.follow();
    const isEmpty = !this.isMade && !isGenerating;
    const device = DEVICES[this.device];
    // Empty unless the component is focused, and so it also decides below on the class
    // `is-played`.
    const size = this.presence.isFocused
      ? `--device-width: ${device.w}px; --device-height: ${device.h}px; --device-scale: ${this.playScale}`
      : '';
    const close = () => {
      this.problem = '';
      this.redraw();
    };
    const error = html`<div class="artifact-empty" role="alert"><p>${problem}</p><button class="qz-btn" @click=${close}>Close</button></div>`;
    // The view's element is the same node in each drawing, so lit leaves it in place. An iframe
    // that is taken out and put back loads anew, and the user would lose their screen.
    return html`${this.titleBar.draw()}<div class="powerup-drawing artifact prototype ${size ? 'is-played' : ''}" style=${size}>
      ${view.element}${problem && !isGenerating ? error : isEmpty ? this.empty() : nothing}
    </div>${navigation(this)}`;
  }

  /** Played, it has the size of its device, or what of it the window has room for. */
  private get playScale(): number {
    // Shrinks but does not enlarge. A device of 400 × 800 in a space of 1000 × 656 has 600 pixels
    // of height left above the bar, so the scale is the least of 1, 2.5 and 0.75. Before there is
    // a layout the width is 0, and 1 is taken rather than a scale of 0.
    const { w, h } = DEVICES[this.device];
    const { clientWidth, clientHeight } = this.ground;
    return clientWidth > 0 ? Math.min(1, clientWidth / w, (clientHeight - playBar) / h) : 1;
  }

  private empty(): unknown {
    const promise = 'Screens that one can click through, from your words or from frames of this board.';
    return this.isReadonly ? nothing : this.invitation(promise, () => this.openAIPrompt());
  }

  /** What is played fits the window. */
  override laidOut(): void {
    super.laidOut();
    // Sets the scale on what is already drawn, so a new window size needs no further drawing.
    // Nothing is found while the prototype is not played.
    const drawing = this.ground.querySelector<HTMLElement>('.prototype.is-played');
    drawing?.style.setProperty('--device-scale', String(this.playScale));
  }

  override stopInteract(): void {
    this.exitSelectMode();
  }

  /** Escape ends the picking first. */
  override escape(): boolean {
    // Has to be read before `exitSelectMode` clears it. The result tells whether this Escape was
    // used up by the picking.
    const wasSelecting = this.isSelecting;
    this.exitSelectMode();
    return wasSelecting;
  }

  zoomBoard(wheel: WheelEventInit): void {
    // A wheel turned over the frame stays in the frame's own document. The view passes it on, and
    // this new event rises from the component to the board as if it had happened there.
    this.ground.dispatchEvent(new WheelEvent('wheel', { ...wheel, bubbles: true, cancelable: true, composed: true }));
  }

  /**
   * Called when the frame reports its screens and when picking starts or ends, as both the drawing
   * and the quick settings depend on these.
   */
  followScreens(): void {
    this.redraw();
    this.editor.updateQuickSettings();
  }

  // What it is
  /** The size follows the device, and one undo brings both back. */
  setDevice(deviceType: string): void {
    if (!isDevice(deviceType) || this.isReadonly) return;
    const { w, h } = DEVICES[deviceType];
    QZ_ChangeManager.edit([this], () => {
      // The device is kept twice: `device` reads the record first, and the property serves records
      // that name none. Both have to change together, or the two would disagree.
      this.change('setrecord', { deviceType });
      this.deviceType = deviceType;
      this.esize = { width: w, height: h + TITLEBAR };
    });
  }

  /** Shows a prototype of a design tool; without an address, again what was made here. */
  showLink(address: string): void {
    // An empty address is stored as undefined, because `isOutside` asks for exactly that. An empty
    // string would count as a link there, yet as none in `getDisplayURL`.
    this.change('setrecord', { figmaUrl: address || undefined });
    tend(this);
  }

  get frames(): readonly { readonly cid: string; readonly title: string }[] {
    return listWireframeFrames(this.onPage);
  }

  exportToCode(): Promise<void> {
    return exportCode(this);
  }

  // Picking what shall change
  /** Whether the user can pick an element for the AI to change. */
  canSelect(): boolean {
    // A linked prototype is excluded because the view sends it no messages and takes none from it,
    // so a pick could not come back. While a job runs, a second wish would be dropped by
    // `generate` anyway.
    return !this.isReadonly && !this.isOutside && this.getPrototypeURL() !== '' && !this.isGenerating && !jobs.has(this) && offersAI();
  }

  startSelectFromSettings(): void {
    if (!this.canSelect()) return;
    this.presence.enter();
    this.isSelecting = true;
    // The view remembers the mode and tells the frame again when it reports that it is ready, so
    // picking outlasts a reload.
    this.view.select(true);
    this.followScreens();
  }

  exitSelectMode(): void {
    // `stopInteract` and `escape` call this whether or not the user is picking; stopping here
    // spares them a needless redraw.
    if (!this.isSelecting) return;
    this.isSelecting = false;
    this.view.select(false);
    this.followScreens();
  }

  async editElement(picked: PickedElement): Promise<void> {
    // Without a wish nothing is sent and the picking goes on, so the user can choose another
    // element.
    const wish = await askForChange(picked, this.cid, this.editor.rights.mayUpload);
    if (wish) await this.runSelectModify(picked, wish);
  }

  runSelectModify(picked: PickedElement, { kind, prompt, enableImages }: Wish): Promise<void> {
    // A pick that does not name its screen is taken to be on the one that shows now.
    const scopeScreen = picked.screen || this.view.activeScreenId;
    const { qzid: scopeQzid, html: scopeElementHtml, selector: scopeSelector, label: scopeLabel } = picked;
    // What the AI is told for each kind of wish. `element` describes the picked element, `screen`
    // needs no more than `scopeScreen`, and `add` names the present screen as the one that the new
    // screen is reached from.
    const scopes = {
      element: { scopeQzid, scopeElementHtml, scopeSelector, scopeLabel },
      screen: {},
      add: { addScreen: true, fromScreen: scopeScreen, scopeElementHtml, scopeQzid },
    };
    this.exitSelectMode();
    return this.generate(prompt, { enableImages, scopeScreen, ...scopes[kind] });
  }

  // The AI
  get generating() {
    return {
      noun: 'prototype',
      hint: 'Describe the prototype (optional if wireframes attached)',
      changeHint: 'Describe a change to the prototype',
    };
  }

  openAIPrompt(type: 'createai' | 'modifyai' = 'createai'): void {
    // The focus is left and the component selected first, because the toolbar is asked for by what
    // is selected. Where there is no toolbar, nothing happens.
    this.presence.leave();
    this.editor.selectItems([this]);
    askingToolbar(this.editor, [this])?.ask?.({ type });
  }

  openAIMenu(): void {
    this.presence.leave();
    this.editor.selectItems([this]);
    askingToolbar(this.editor, [this])?.openAIMenu?.();
  }

  override getModifyPrompt(prompt: string) {
    const { pointer } = this.record;
    const hasPrototype = Boolean(pointer?.entry);
    // A copy shows the prototype of its original, so a change has to name the `cid` in the pointer
    // and not that of the copy. The component's own `cid` serves as long as nothing is stored.
    const named = { cid: (hasPrototype && pointer?.cid) || this.cid, projectid: this.editor.projectObj?.id };
    const known = hasPrototype
      ? { modify: true, prototypePath: pointer?.path, prototypeEntry: pointer?.entry, prototypeToken: pointer?.token }
      : { modify: false };
    return { prompt, modifyData: { deviceType: this.device, frames: gatherFrames(this.onPage, this.record), ...named, ...known } };
  }

  /** The service has its screens. */
  override getConvertPrompt(prompt: string, _toComp: string, toCompName: string) {
    const { cid, path: prototypePath, token: prototypeToken } = this.record.pointer ?? {};
    return {
      prompt: `Convert it to ${toCompName} ${prompt} from this prototype titled '${this.getFrameTitle()}'`,
      modifyData: { cid, prototypePath, prototypeToken },
    };
  }

  /** Generates a prototype for code outside the toolbar. That shows the progress, and the user may cancel there. */
  async generate(prompt: string, options: object = {}): Promise<void> {
    // A second call while a job runs for this component ends here without a message, as does one
    // on a read-only board.
    if (this.isReadonly || jobs.has(this) || !requireAI()) return;
    this.editor.selectItems([this]);
    const work = (signal: AbortSignal) => this.request(prompt, true, options, signal);
    await askingToolbar(this.editor, [this])?.wait?.(this, work).catch(tellProblem);
  }

  /** Asks for a new prototype, or for a change of the present one. */
  async request(prompt: string, isChange: boolean, options: object, signal: AbortSignal): Promise<unknown> {
    const { modifyData } = this.getModifyPrompt(prompt);
    // It counts as a change only if the caller wants one and the service already has a prototype;
    // otherwise a new one is built.
    const modify = isChange && modifyData.modify;
    // The order matters: `options` may replace the prompt and `modify`, but `modifyData` comes
    // last and cannot be replaced by them.
    const asked = { prompt, userPrompt: prompt, modify, ...options, modifyData: { ...modifyData, modify } };
    return this.whileGenerating(modify ? 'Changing your prototype…' : 'Building your prototype…', async () =>
      aiSource()?.generateAIComp(asked, this.eid, this.NAME, signal),
    );
  }

  /** Runs while something is generated. If that fails, the frame shows why there is nothing to see. */
  override async whileGenerating<Result>(caption: string, work: () => Promise<Result>): Promise<Result> {
    this.problem = '';
    try {
      return await super.whileGenerating(caption, work);
    } catch (given) {
      // The error in friendlier words is thrown on, so the caller can still tell it. The frame
      // keeps it only where there is nothing else to show, and a cancelled attempt is not a
      // problem to report.
      const error = friendlyPrototypeError(given as Error);
      if (error.name !== 'AbortError' && !this.isMade) this.problem = error.message;
      throw error;
    }
  }

  /** The service has stored a new prototype, or another version of this one. */
  override sendGenText({ data }: { readonly data?: Readonly<Record<string, unknown>> }): void {
    closeToolbarOf(this);
    // `Object` turns missing data into an empty object, so such an answer fails the check for an
    // entry below instead of throwing.
    const answer = Object(data) as Answer;
    if (typeof answer.prototypeEntry !== 'string' || !answer.prototypeEntry || this.isReadonly) return;
    QZ_ChangeManager.edit([this], () => {
      // Dropping the link makes the new prototype show, since a link would go first.
      this.change('setrecord', { pointer: pointerOf(answer, this.record.pointer), figmaUrl: undefined });
      // A change has a title only where it gives another.
      if (answer.prototypeTitle) this.text = String(answer.prototypeTitle);
      // The same device is left alone, because `setDevice` would also undo a size that the user
      // has given the component.
      if (isDevice(answer.deviceType) && answer.deviceType !== this.device) this.setDevice(answer.deviceType);
    });
    tend(this);
  }

  /** Takes the device that most of its frames are drawn for. */
  static deviceOf(frames: readonly { readonly width?: unknown }[]): DeviceType | undefined {
    return deviceFromFrames(frames)?.type;
  }
}

/** Room for the bar below what is played, in pixels. */
const playBar = 56;

/**
 * Builds the pointer from an answer that may be partial. With a `cid` of `p1` before, an answer
 * with just version 4 and entry `home.html` gives `p1`, `4`, `home.html` and no screens. Token and
 * path are likewise kept when left out. Version and screens are not taken from before, as they
 * would describe another state than the new entry.
 */
function pointerOf(answer: Answer, before: PrototypePointer | undefined): PrototypePointer {
  const { prototypeCid, prototypeVersion, prototypeEntry, prototypeScreens, prototypeToken, prototypePath: path } = answer;
  return {
    cid: String(prototypeCid ?? before?.cid ?? ''),
    version: String(prototypeVersion ?? ''),
    entry: String(prototypeEntry),
    screens: Array.isArray(prototypeScreens) ? prototypeScreens.map(String) : [],
    token: String(prototypeToken ?? before?.token ?? ''),
    path: String(path ?? before?.path ?? ''),
  };
}
