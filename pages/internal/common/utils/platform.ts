/** Modifier keys have other names on a Mac. */
export function IsMacPlatform(): boolean {
  return navigator.platform.startsWith('Mac');
}

/** The name of a key with Ctrl, as menus show it. */
export const ctrl = (keys: string): string => `${IsMacPlatform() ? '⌘' : 'Ctrl'}+${keys}`;

/** On a Mac an empty search for components names its key in place of what it finds. */
export const searchByKey = (): { readonly placeholder?: string } => (IsMacPlatform() ? { placeholder: `${ctrl('K')} to Search` } : {});
