import type { IconName } from '#common/icons.ts';
import type { MenuAction } from '#common/widgets/menu.ts';
import { DEVICES, deviceOr, type SizeMode } from './drawing/devices.ts';

/** What the device picker offers. */
export const DEVICE_LABELS: Readonly<Record<string, string>> = Object.fromEntries(
  [...DEVICES].flatMap(([key, { label }]) => (key.endsWith('-landscape') ? [] : [[key, label]])),
);

/** The key of the same device after a quarter turn. */
export const DEVICE_TURN: Readonly<Record<string, string>> = Object.fromEntries(
  [...DEVICES.keys()].flatMap((key) => {
    const turned = `${key}-landscape`;
    return DEVICES.has(turned) ? [[key, turned] as const, [turned, key] as const] : [];
  }),
);

export const isLandscapeDevice = (device: string): boolean => device.endsWith('-landscape');

const icons: Readonly<Record<string, IconName>> = {
  phone: 'device-mobile',
  android: 'device-mobile',
  tablet: 'device-tablet',
  desktop: 'device-desktop',
  watch: 'device-watch',
};

export const deviceIcon = (device: string): IconName => icons[device.replace('-landscape', '')] ?? 'square';

/** The width and height of a device, as a menu tells them. */
export function dimensions(device: string): string {
  const { fluid, w, h } = deviceOr(device);
  return fluid ? 'Any size' : `${w} × ${h}`;
}

/** The menu of devices. While a turned device is chosen, all that can be turned are offered so. */
export const deviceItems = (present: string | undefined, pick: (device: string) => void): MenuAction[] =>
  Object.entries(DEVICE_LABELS).map(([upright, label]) => {
    const key = (present && isLandscapeDevice(present) && DEVICE_TURN[upright]) || upright;
    return { label, icon: deviceIcon(key), hint: dimensions(key), checked: key === present, run: () => pick(key) };
  });

/** The stored size mode that a frame keeps when it gets another device. Only one of a fixed device means something there. */
export const getSizeModeAfterSwitch = (device: string, stored: string): string =>
  deviceOr(device).fluid || stored === 'free' ? '' : stored;

export const sizeModes: Readonly<Record<SizeMode, { readonly label: string; readonly icon: IconName; readonly hint: string }>> = {
  scroll: { label: 'Scroll', icon: 'arrow-autofit-height', hint: 'As high as what stands on it' },
  fit: { label: 'Fit', icon: 'device-mobile', hint: 'One screen that does not scroll' },
  free: { label: 'Free', icon: 'maximize', hint: 'Any size' },
};
