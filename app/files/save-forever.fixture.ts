import { ProjectFolder } from './ProjectFolder.ts';

// A program for the tests: saves one state after another and reports each that is done, until it is killed.
const [file = '', parent = ''] = process.argv.slice(2);
const folder = await ProjectFolder.create(parent);
await folder.create('plan', '<project></project>');
for (let state = 1; ; state++) {
  for (let page = 0; page < 20; page++) await folder.write(`pages/${page}.xml`, `${state} `.repeat(10_000));
  await folder.save(file);
  process.send?.(state);
}
