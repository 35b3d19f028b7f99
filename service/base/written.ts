import { encodeValue } from '#contract/remote-call.ts';

class Written {
  constructor(readonly text: string) {}
}

/** A result that `encodeValue` has written already, elsewhere: that takes long where it is large. */
export const alreadyWritten = <Result>(text: string): Result => new Written(text) as Result;

export const writeReply = (id: string, result: unknown): string =>
  `{"id":${JSON.stringify(id)},"result":${result instanceof Written ? result.text : encodeValue(result)}}`;
