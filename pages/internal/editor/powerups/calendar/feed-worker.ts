/*
 * Parses each feed text posted to this worker and posts its events back; a text that `parseICal`
 * throws on gets no message.
 */
import { parseICal } from './parse-ical.ts';

addEventListener('message', ({ data }) => postMessage(parseICal(data)));
