import { DomHandler, type Handler, type Options, Parser } from 'htmlparser2';
import { Refusal } from '../Refusal.ts';

/** No drawing, feed or page of the web nests deeper; a parser takes the square of the depth. */
const deepest = 1000;

/** Guards a parser of markup that others wrote: it refuses elements that nest without end. */
export function shallow<Handling extends Partial<Handler>>(handler: Handling): Handling {
  const { onopentag, onclosetag } = handler;
  let depth = 0;
  handler.onopentag = (...tag) => {
    if (++depth > deepest) throw new Refusal('This text is nested too deeply.');
    onopentag?.apply(handler, tag);
  };
  handler.onclosetag = (...tag) => {
    depth--;
    onclosetag?.apply(handler, tag);
  };
  return handler;
}

/** The document of a text. */
export function parseShallow(text: string, options?: Options): DomHandler['root'] {
  const handler = shallow(new DomHandler(undefined, options));
  new Parser(handler, options).end(text);
  return handler.root;
}
