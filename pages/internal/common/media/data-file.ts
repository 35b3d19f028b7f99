/** The picture that an address holds itself. */
export function fileOf(address: string): File {
  const [, type = '', form = '', data = ''] = /^data:(image\/[\w.+-]+)([^,]*),(.*)$/s.exec(address) ?? [];
  const ending = type.replace(/^image\/|\+xml$/g, '');
  return new File([form.endsWith('base64') ? Uint8Array.fromBase64(data) : decodeURIComponent(data)], `Picture.${ending}`, { type });
}
