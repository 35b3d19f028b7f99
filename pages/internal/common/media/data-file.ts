/** The picture that an address holds itself. */
export function fileOf(address: string): File {
  const [, type = '', form = '', data = ''] = /^data:(image\/[\w.+-]+)([^,]*),(.*)$/s.exec(address) ?? [];
  const ending = type.replace(/^image\/|\+xml$/g, '');
  return new File([form.endsWith('base64') ? Uint8Array.fromBase64(data) : decodeURIComponent(data)], `Picture.${ending}`, { type });
}

/** An address that holds the file itself. */
export function dataAddress(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}
