import { textListWriter } from '../lines/list-writer.ts';

export default textListWriter({ asked: 'QZ_SpinningWheel_ID', field: 'generatedwheel', items: 'options' });
