import { setImmediate as letOthersIn } from 'node:timers/promises';

/** In bytes, so many are read before others have their turn. */
const step = 2 ** 19;
const [equals, percent, plus, and, blank] = [...'=%+& '].map((letter) => letter.charCodeAt(0));

/** The first fields of a posted form. A page of many megabytes is read piece by piece, while others are served. */
export async function readForm(body: Buffer, mostFields: number): Promise<Record<string, string>> {
  const fields: Record<string, string> = Object.create(null);
  const written = Buffer.allocUnsafe(body.length);
  let [name, start, end]: [string | undefined, number, number] = [undefined, 0, 0];
  const take = () => {
    const text = written.toString('utf8', start, end);
    start = end;
    return text;
  };
  const finish = () => {
    const text = take();
    if (name !== undefined || text) fields[name ?? text] = name === undefined ? '' : text;
    name = undefined;
  };
  let count = 1;
  for (let at = 0; at < body.length; at++) {
    if (at % step === step - 1) await letOthersIn();
    const byte = body[at] as number;
    if (byte === and) {
      finish();
      if (++count > mostFields) return fields;
    } else if (byte === equals && name === undefined) name = take();
    else if (byte === plus) written[end++] = blank as number;
    else {
      const code = byte === percent ? hexadecimal(body[at + 1]) * 16 + hexadecimal(body[at + 2]) : Number.NaN;
      if (code >= 0) at += 2;
      written[end++] = code >= 0 ? code : byte;
    }
  }
  finish();
  if (body.length > step) await letOthersIn();
  return fields;
}

function hexadecimal(byte = 0): number {
  if (byte >= 48 && byte <= 57) return byte - 48;
  const letter = byte | 32;
  return letter >= 97 && letter <= 102 ? letter - 87 : Number.NaN;
}
