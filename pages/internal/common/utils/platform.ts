/** Modifier keys have other names on a Mac. */
export function IsMacPlatform(): boolean {
  return navigator.platform.startsWith('Mac');
}

/** The name of a key with Ctrl, as menus show it. */
export const ctrl = (keys: string): string => `${IsMacPlatform() ? '⌘' : 'Ctrl'}+${keys}`;
