import './pins.css';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { focusedElement } from '#common/utils/focus.ts';
import type { Point } from '#common/utils/geometry.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { type PinEntry, type PinList, pinProperties } from '#contract/records/PinEntry.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { services } from '../../model/services.ts';
import { readMergedJSON } from '../../model/sharing/merge.ts';
import { colorRow, PropertiesPanel, QZ_Component, withProperties } from '../base/kind.ts';

/** A pin on a component that carries comments or reactions, in which several people write at once. */
export abstract class Pin extends withProperties(QZ_Component, { color: '#1467c2', esize: { width: 40, height: 40 } }) {
  override readonly CANNOT_ROTATE = true;
  override readonly isMark = true;
  override readonly mergedTexts = Object.values(pinProperties);
  override readonly mergedSets = Object.keys(pinProperties);
  abstract readonly list: PinList;
  abstract override readonly kindTitle: string;

  /** The user who has placed the pin. */
  get creator(): string {
    return this.e2xml.optionalText('creator');
  }

  /** The oldest first. What is no entry is passed over. */
  get entries(): PinEntry[] {
    const stored: unknown = this.stored[this.list];
    const entries: PinEntry[] = Array.isArray(stored) ? stored.filter((entry) => typeof entry?.id === 'string') : [];
    return entries.sort((one, other) => Date.parse(one.createDate) - Date.parse(other.createDate) || 0);
  }

  /** The entries of the user. A file also opens for somebody without an account, who writes under no name. */
  get ownEntries(): PinEntry[] {
    return this.entries.filter(({ username }) => (QZ_UserSession.isSignedIn() ? QZ_UserSession.isUser(username) : !username));
  }

  /** The user has placed it, and nothing was ever posted on it. */
  get isOwnNew(): boolean {
    return !Array.isArray(this.stored[this.list]) && this.list === 'comments' && (!this.creator || QZ_UserSession.isUser(this.creator));
  }

  override tip(): Point {
    return { x: this.x, y: this.y + this.height };
  }

  override prepare(): void {
    const { username } = QZ_UserSession.getUser();
    this.e2xml.setProperty(pinProperties[this.list], JSON.stringify({ cid: this.cid }));
    if (username) this.e2xml.setProperty('creator', username);
  }

  override async openEditor(editor: EditorController): Promise<void> {
    const pins = await editor.use('pinController');
    if (pins) pins.showCommentDialog(this);
    else display_ActionIndicator('What is said on a board opens there: cut it and paste it back');
  }

  /** Who has gone to it by keys is back at it when its dialog closes. */
  override async goInside(): Promise<void> {
    const stop = focusedElement() as HTMLElement | null;
    await this.openEditor(services().editorController as EditorController);
    const closed = qz_main.pinController?.dialog?.end.signal;
    closed?.addEventListener('abort', () => queueMicrotask(() => stop?.focus({ preventScroll: true })));
  }

  override render(changed?: string): void {
    super.render(changed);
    if (this.onPage) globalThis.qz_main?.pinController?.followPins();
  }

  override leaveLayer(): void {
    super.leaveLayer();
    globalThis.qz_main?.pinController?.followPins();
  }

  setEntries(entries: readonly PinEntry[]): void {
    this.tell({ [pinProperties[this.list]]: JSON.stringify({ ...this.stored, cid: this.cid, [this.list]: entries }) });
    this.syncCount();
  }

  /** Two who write at once each count without the other. */
  syncCount(): void {
    const name = this.list === 'comments' ? 'commentCount' : 'reactionCount';
    const { length } = this.entries;
    if (this.e2xml.settings.properties[name] !== length) this.tell({ [name]: length });
  }

  /** What is said on a pin goes to co-editors, and is no step to undo. */
  tell(values: Readonly<Record<string, unknown>>): void {
    for (const [name, value] of Object.entries(values)) this.e2xml.addPropSingle(name, value, 'default', true);
    QZ_ChangeManager.CHANGED(true);
  }

  private get stored(): Record<string, unknown> {
    return Object(readMergedJSON(this.e2xml.settings.properties[pinProperties[this.list]]));
  }
}

export class PinSettings extends PropertiesPanel<Pin> {
  override controls() {
    return [colorRow('Pin', this.property('color'))];
  }
}
