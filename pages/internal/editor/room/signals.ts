import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { userOf } from '#contract/rooms/room.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { RoomController } from './RoomController.ts';
import type { Received, Receiver } from './receivers.ts';

/** A component that hears what the same one in other windows tells it, by `rtc.signalArtifact`. Nothing of that is stored. */
export interface Signalled extends QZ_Component {
  /** `from` is the user name of whoever has really sent it. */
  applyPeerSignal(from: string, data: unknown, canEdit: boolean): void;
}

/** A component for which an agent of the service works. */
export interface Coding extends QZ_Component {
  hearAgent(event: unknown): void;
}

type Signal = Received<{ to?: string; cid?: string; data?: unknown; senderCanEdit?: boolean }>;

const isSignalled = (component: QZ_Component | null): component is Signalled =>
  typeof Reflect.get(component ?? {}, 'applyPeerSignal') === 'function';

const isCoding = (component: QZ_Component | null): component is Coding => typeof Reflect.get(component ?? {}, 'hearAgent') === 'function';

export const signalReceivers: Record<string, Receiver> = {
  codesession({ editor }: RoomController, { sid, event }: Received<{ sid: string; event: unknown }>): void {
    const components = editor.loadedPages.map((page) => page.getComponentByCID(sid));
    for (const component of components) if (isCoding(component)) component.hearAgent(event);
  },

  /** A service that only passes messages on sends it to everybody. */
  artifactsignal({ editor }: RoomController, { to, cid, data, senderCanEdit }: Signal, name: string): void {
    if (!to || !cid || (to !== '*' && !QZ_UserSession.isUser(to))) return;
    const components = editor.loadedPages.map((page) => page.getComponentByCID(cid));
    for (const component of components) if (isSignalled(component)) component.applyPeerSignal(userOf(name), data, senderCanEdit === true);
  },
};
