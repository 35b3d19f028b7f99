import type { Act } from '#contract/rooms/acts.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { openPage, services } from '../../model/services.ts';
import { withAct } from '../../model/sharing/merge.ts';

/** Does something to a merged text, such as a vote, and tells co-editors. It is nobody's undo step. */
export function performAct(component: QZ_Component, propName: string, act: Act): void {
  const before = String(Reflect.get(component, propName));
  const propValue = component.textAfter?.(propName, before, act) ?? before;
  if (propValue === before) return;
  component.e2xml.setProperty(propName, propValue);
  const [{ eid, cid }, page] = [component, openPage()];
  const change = { type: 'propSingle', eid, cid, propName, propValue, action: QZ_ChangeManager.getAction(), isFollowed: true } as const;
  if (page && !component.GENONLY) services().rtc?.changeSync(withAct(change, before, act), page);
}

/** The service keeps what somebody does in their own name; where it does not, the board is saved at once. */
export function keepActs(editor: Pick<EditorController, 'EDITOR' | 'saveUnasked'> | undefined): void {
  if (!editor?.EDITOR) return;
  QZ_ChangeManager.CHANGED(true);
  const { rtc } = qz_main;
  if (!(rtc?.isShared && rtc.isNumbered && rtc.newRealtime)) editor.saveUnasked();
}
