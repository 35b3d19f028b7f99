import { measureOne } from './measure.mjs';

const [file = '', pages = ''] = process.argv.slice(2);
// Who has started it may be stopped meanwhile.
process.once('disconnect', () => process.exit(1));
process.exit((await measureOne(file, pages)) ? 0 : 1);
