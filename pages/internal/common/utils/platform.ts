/** Modifier keys have other names on a Mac. */
export function IsMacPlatform(): boolean {
  return navigator.platform.startsWith('Mac');
}

/** How a menu names a key with Ctrl. */
export const ctrl = (keys: string): string => `${IsMacPlatform() ? '⌘' : 'Ctrl'}+${keys}`;
