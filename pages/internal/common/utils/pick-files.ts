/** Lets the user choose files to upload. None when they cancel. */
export async function pickFiles(choice: { accept?: string; multiple?: boolean } = {}): Promise<File[]> {
  const input = Object.assign(document.createElement('input'), { type: 'file' }, choice);
  await new Promise((resolve) => Object.assign(input, { onchange: resolve, oncancel: resolve }).click());
  return [...(input.files ?? [])];
}
