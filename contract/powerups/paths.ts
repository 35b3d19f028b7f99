/** Whether a path stays in its folder: without a step upwards, however often it was encoded, and without a second way to write one. */
export function isPathWithin(path: string): boolean {
  let plain = path;
  for (let before = ''; before !== plain; ) {
    before = plain;
    try {
      plain = decodeURIComponent(plain);
    } catch {
      return false;
    }
  }
  return !/[\\\0?#]/.test(plain) && plain.split('/').every((part) => part !== '' && !/^\.+\s*$/.test(part));
}
