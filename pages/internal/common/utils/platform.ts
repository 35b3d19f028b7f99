/** Modifier keys have other names on a Mac. */
export function IsMacPlatform(): boolean {
  return navigator.platform.startsWith('Mac');
}
