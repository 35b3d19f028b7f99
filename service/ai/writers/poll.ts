import { textListWriter } from '../lines/list-writer.ts';

/** An option keeps its picture. */
export default textListWriter({ asked: 'QZ_Poll_ID', field: 'generatedpoll', items: 'options' });
