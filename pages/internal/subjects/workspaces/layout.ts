import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { readStored, writeStored } from '#common/utils/storage.ts';
import type { LandingRecord } from '#contract/records/LandingRecord.ts';

type Layout = Pick<LandingRecord, 'layout' | 'locked'>;

const key = () => QZ_UserSession.ownKey('qzWorkspaceLayout');

/** The layout that the service said last. By it a window knows, before anybody has answered, whether it carries the sidebar. */
export const knownLayout = (): Layout => readStored<Layout>(key()) ?? { layout: 'old', locked: false };

/** Whether this user is known to have the classic layout: only then is its dashboard shown before the service has answered. */
export const isKnownAsClassic = (): boolean => (readStored<Layout>(key())?.layout ?? 'new') !== 'new';

export const rememberLayout = ({ layout, locked }: Layout): void => writeStored(key(), { layout, locked });

/** Whether the window with this address is the one that stands in for the dashboard. */
export const isWorkspacePage = (address: string): boolean => /[?&]workspace=true(&|$)/.test(address);
