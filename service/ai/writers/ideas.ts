import { textListWriter } from '../lines/list-writer.ts';

export default textListWriter({ asked: 'QZ_UpvoteIdeas_ID', field: 'generatedideas', items: 'ideas' }, (text) => ({ text }));
