/** Rejects when the window may not use the clipboard, as while another has the focus. */
export function copyToClipBoard4(text: string): Promise<void> {
  return navigator.clipboard.writeText(text);
}
