/*
 * Holds the source tree to its own documentation, mostly by reading files as text with regular
 * expressions in place of a parser. ARCHITECTURE.md supplies the rules: its table of rooms is read
 * once at load, the floors of the editor within their test. Import names become paths through
 * `fileOf`, and several tests follow them by adding to a Set while iterating over it, which visits
 * each entry once and so ends on cycles too. Offenders are gathered in a list that must be empty,
 * so that a failure names them together.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { expect, test } from 'vitest';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { registry } from '#service/base/Registry.ts';

const root = join(import.meta.dirname, '..');
const { imports: aliases } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8')) as { imports: Record<string, string> };

/** The file that an import names, from the root; nothing for a package. */
function fileOf(importer: string, name: string): string | undefined {
  if (name.startsWith('.')) return join(dirname(importer), name);
  const folder = aliases[name.replace(/\/.*/, '/*')];
  return folder && join(folder.replace('/*', ''), name.replace(/^[^/]+/, ''));
}

/** The table of the architecture: what each room may import from besides itself. */
const rooms = new Map<string, string[]>();
for (const line of sectionOf('Rooms')) {
  // A row starts with a bar, so the first cell is empty: the room is the second, its imports the
  // fourth.
  const [, room, , imports = ''] = line.split('|').map((cell) => cell.trim());
  // Heading and ruler rows lack the backtick and drop out. An imports cell without one means an
  // empty list, not a room of that name.
  if (room?.startsWith('`')) rooms.set(nameIn(room), imports.includes('`') ? imports.split(', ').map(nameIn) : []);
}

test('every file lies in a room of the architecture and imports only from where that allows', () => {
  const wrong: string[] = [];
  const seen = new Set<string>();
  for (const top of ['contract', 'app', 'bridge', 'pages', 'service', 'extension']) {
    for (const name of readdirSync(join(root, top), { recursive: true, encoding: 'utf8' })) {
      const file = join(top, name);
      if (!file.endsWith('.ts')) continue;
      const room = roomOf(file);
      seen.add(room);
      if (!room) wrong.push(`${file} lies in no room`);
      // Tests need a room as well, but what they import is not restricted.
      if (file.endsWith('.test.ts')) continue;
      // `import type` and `import()` match too, so even a type counts as a dependency between
      // rooms. Packages do not, as their names start with neither `.` nor `#`.
      for (const [, target = ''] of readFileSync(join(root, file), 'utf8').matchAll(/(?:from|import)\s*\(?\s*'([.#][^']+)'/g)) {
        const imported = fileOf(file, target) ?? '';
        if (![room, ...(rooms.get(room) ?? [])].includes(roomOf(imported))) wrong.push(`${file} imports ${imported}`);
      }
    }
  }
  expect(wrong).toEqual([]);
  // Rooms of the table in which the walk saw no `.ts` file, in the order of its rows. Adding such
  // a room or moving one of these rows means changing this list.
  expect([...rooms.keys()].filter((room) => !seen.has(room))).toEqual(['pages/styles', 'tests', 'bench', 'scripts']);
});

/** What only tests run, and what others may call who build upon this system. */
const isForOthers = (file: string, text: string) => /\btesting\b|\.fixture\.|[tT]est[A-Z]/.test(file) || text.includes('@public');

test('a page or a program leads to every file: what a list or a catalogue lacks would be offered nowhere', () => {
  const tops = ['contract', 'app', 'bridge', 'pages', 'service', 'extension'];
  const files = tops.flatMap((top) => readdirSync(join(root, top), { recursive: true, encoding: 'utf8' }).map((name) => join(top, name)));
  const sources = new Set(files.filter((file) => /(?<!\.(test|d))\.ts$/.test(file)));
  const begins = ['', 'scripts'].flatMap((folder) => readdirSync(join(root, folder)).map((name) => join(folder, name)));
  // The walk begins at scripts and configurations directly in the root or in `scripts`, and at
  // every HTML page.
  const reached = new Set([...begins, ...files].filter((file) => /^(scripts\/)?[^/]+\.(ts|mjs)$|\.html$/.test(file)));
  for (const file of reached) {
    const text = readFileSync(join(root, file), 'utf8');
    // Any quoted path counts, not only an import, so a file that is merely named to a bundler or a
    // worker is reached as well.
    for (const [, name = ''] of text.matchAll(/['"]([\w./#-]+\.ts)(?:\?[\w&]+)?['"]/g)) {
      // What such a path is relative to cannot be told from the text, so several folders are tried
      // and only hits among the sources are kept.
      const places = [fileOf(file, name), ...[dirname(file), '', 'pages', 'extension'].map((folder) => join(folder, name))];
      for (const place of places) if (place && sources.has(place)) reached.add(place);
    }
    for (const [, list = ''] of text.matchAll(/import\.meta\.glob(?:<.*>)?\(\s*([^)]+)/g)) {
      const patterns = Array.from(list.matchAll(/'(\.[^']+\.ts)'/g), ([, pattern = '']) => patternOf(join(dirname(file), pattern)));
      const others = Array.from(list.matchAll(/'!([^']+)'/g), ([, pattern = '']) => patternOf(pattern));
      const isFound = (source: string) => patterns.some((each) => each.test(source)) && !others.some((each) => each.test(source));
      for (const source of sources) if (isFound(source)) reached.add(source);
    }
  }
  const wrong = [...sources].filter((file) => {
    if (reached.has(file)) return false;
    const text = readFileSync(join(root, file), 'utf8');
    // A file that only adds global types has nothing to import, so no path could lead to it.
    const onlyDeclares = text.includes('declare global') && !/^export /m.test(text);
    return !onlyDeclares && !isForOthers(file, text);
  });
  expect(wrong).toEqual([]);
});

test('every call of the contract is answered, by a declaration that says who may make it', () => {
  const contracts = import.meta.glob<Record<string, object>>('../contract/managers/**/QZ_*.ts', { eager: true });
  const managers = Object.values(contracts).flatMap((module) => Object.entries(module).filter(([name]) => name.startsWith('QZ_')));
  const described = managers.flatMap(([manager, calls]) => Object.keys(calls).map((method) => `${manager}.${method}`));
  // Sorted, since only the names matter and not the order of registration. Being lists, they also
  // differ when one side has a name twice.
  expect([...registry.calls.keys()].sort()).toEqual(described.sort());
});

/** The folders in which paths in documents begin, besides the folder of each. */
const starts = ['', 'pages', 'pages/internal', 'pages/internal/editor', 'service'];

test('each path in a README or the architecture is there, and can be found from that document', () => {
  const tops = new Set([...rooms.keys(), 'guide'].map((room) => room.replace(/\/.*/, '')));
  const inside = [...tops].flatMap((top) =>
    readdirSync(join(root, top), { recursive: true, encoding: 'utf8' }).flatMap((name) =>
      name.includes('node_modules') ? [] : join(top, name),
    ),
  );
  // Holds folders as well as files, so a document may name either.
  const paths = new Set([...readdirSync(root), ...inside]);
  const wrong = [...paths].flatMap((document) => {
    if (!/(^|\/)(README|ARCHITECTURE)\.md$/.test(document)) return [];
    // Fenced blocks are dropped first, as paths in examples need not exist.
    const text = readFileSync(join(root, document), 'utf8').replace(/^```.*?^```/gms, '');
    const find = (pattern: RegExp) => Array.from(text.matchAll(pattern), ([, path = '']) => path.replace(/\/$/, ''));
    // A link is followed from the folder of its document alone, while a name in backticks may also
    // begin in one of `starts`.
    const links = find(/\]\((?!https:)([^)#]+)/g).map((link) => join(dirname(document), link));
    // A word in backticks is taken for a path only if it has a slash or a known ending: `bench/`
    // and `package.html` are, `npm` is not.
    const named = find(/`((?:\.\.\/)*[\w-][\w./-]*(?:\/|\/[\w-]+|\.(?:ts|mjs|css|html|md)))`/g);
    const placesOf = (path: string) => [dirname(document), ...starts].map((start) => join(start, path)).filter((place) => paths.has(place));
    // The file may lie deeper, where the document stands or in another folder that it names.
    const folders = [dirname(document), ...links.map(dirname), ...named.flatMap(placesOf)];
    const isBelow = (path: string) =>
      inside.some((file) => file.endsWith(`/${path}`) && folders.some((folder) => file.startsWith(`${folder}/`)));
    return [...links.filter((link) => !paths.has(link)), ...named.filter((path) => !placesOf(path)[0] && !isBelow(path))].map(
      (path) => `${document} names ${path}`,
    );
  });
  expect(wrong).toEqual([]);
});

const editor = join(root, 'pages/internal/editor');
const editorFiles = readdirSync(editor, { recursive: true, encoding: 'utf8' }).filter((file) => /(?<!\.test)\.ts$/.test(file));

test('a floor of the editor runs only the code of those below it, and a feature none of another', () => {
  const floors = sectionOf('Inside the editor').flatMap((line) => (line.startsWith('| `') ? [line.split('|')[1] ?? ''] : []));
  // A smaller index is a higher floor, and -1 means none. The backtick and the slash keep a folder
  // from matching a longer name.
  const floorOf = (file: string) => floors.findIndex((names) => names.includes(`\`${file.split('/')[0]}/`));
  const wrong = editorFiles.flatMap((file) => {
    if (floorOf(file) === -1) return `${file} lies on no floor`;
    const isClosed = (target: string) => featureOf(target) && featureOf(target) !== featureOf(file) && !isListed(file, target);
    const { atOnce, later } = importsOf(file);
    // With floors 0 to 2, a file on 1 may import from 1 and 2 but not from 0. A target on no floor
    // has -1 and is refused as well.
    const refused = [...atOnce, ...later].filter((target) => floorOf(target) < floorOf(file) || isClosed(target));
    return refused.map((target) => `${file} imports ${target}`);
  });
  expect(wrong).toEqual([]);
});

/** Nobody calls it. The types are wrong as soon as one of the errors is missing that are expected here. */
export function writeFromOutside(editor: EditorController, main: QZ_Main): void {
  // @ts-expect-error
  editor.SCALE = 2;
  // @ts-expect-error
  if (main.editorController) main.editorController.projectObj = null;
  // @ts-expect-error
  editor.editManager.editor.page = null;
}

test('only what runs an editor, or opens one for a test, is given its fields to write', () => {
  const pages = join(editor, '..');
  const wrong = readdirSync(pages, { recursive: true, encoding: 'utf8' }).filter((file) => {
    if (!/(?<!\.test)\.ts$/.test(file) || /^(editor|mindcove)\/(canvas|main|render|testing)\//.test(file)) return false;
    // Unlike `importsOf`, this matches `import type` too, because the type alone is what permits
    // writing.
    return /from '[^']*\/(WritableEditor|EditorState)\.ts'/.test(readFileSync(join(pages, file), 'utf8'));
  });
  expect(wrong).toEqual([]);
});

test('what the entry of a feature loads on first use does not come with the window', () => {
  const wrong = editorFiles
    .filter((file) => file.endsWith('/feature.ts'))
    .flatMap((entry) => {
      const reached = new Set([entry]);
      for (const file of reached) for (const target of importsOf(file).atOnce) reached.add(target);
      // A file that is also reached by static imports is there from the start, and its `import()`
      // would defer nothing.
      return importsOf(entry).later.filter((file) => reached.has(file));
    });
  expect(wrong).toEqual([]);
});

/** What the first frame needs. Any other library is loaded by `import()`, where it is first used. */
const startLibraries = /^(lit|socket\.io-client|dompurify|colord|@noble\/hashes)(\/|$)/;

test.each(['editor/main/editor.ts', 'mindcove/main/mindcove.ts'])('%s starts without kinds, catalogues and large libraries', (entry) => {
  const reached = new Set([join(editor, '..', entry)]);
  const wrong: string[] = [];
  for (const file of reached) {
    for (const [, target = ''] of readFileSync(file, 'utf8').matchAll(importAtOnce)) {
      // For a package `fileOf` gives nothing and the path is the root itself, which the condition
      // below uses to tell libraries from files.
      const path = join(root, fileOf(relative(root, file), target) ?? '');
      if (
        path !== root
          ? /\/components\/(?!base\/|settingparts\/)|\/editor\/powerups\/|\/catalogue\.ts$/.test(path)
          : !startLibraries.test(target)
      )
        wrong.push(`${relative(root, file)} imports ${target}`);
      // Refused files are followed too, so one wrong import can bring further lines with it.
      if (path.endsWith('.ts')) reached.add(path);
    }
  }
  expect(wrong).toEqual([]);
});

test('benchmarks load without the test runner', () => {
  const reached = new Set(readdirSync(join(root, 'bench')).flatMap((name) => (name.endsWith('.ts') ? join(root, 'bench', name) : [])));
  const wrong: string[] = [];
  for (const file of reached) {
    for (const [, target = ''] of readFileSync(file, 'utf8').matchAll(importAtOnce)) {
      const path = fileOf(relative(root, file), target);
      if (path?.endsWith('.ts')) reached.add(join(root, path));
      else if (/^vitest/.test(target)) wrong.push(`${relative(root, file)} imports ${target}`);
    }
  }
  expect(wrong).toEqual([]);
});

/**
 * Matches only at the start of a line, across several lines if need be, and also `import
 * './x.css'`. `import type` is skipped because it is gone at run time, but `import { type X }`
 * counts. The tests above may use these constants since they run after the module has loaded.
 */
const importAtOnce = /^(?:import|export) (?!type )(?:[^;']*from )?'([^']+)'/gm;
const featureOf = (file: string) => /^features\/([^/]+)\//.exec(file)?.[1];
const isListed = (file: string, target: string) => file.startsWith('main/') && target.endsWith('/feature.ts');

/** The files of the editor whose code this one runs. Types are no code. */
function importsOf(file: string): { atOnce: string[]; later: string[] } {
  const source = readFileSync(join(editor, file), 'utf8');
  // Paths come back relative to the editor. A package resolves to the root, so it starts with `..`
  // and is filtered out like any file outside.
  const find = (pattern: RegExp) =>
    Array.from(source.matchAll(pattern), ([, target = '']) =>
      relative(editor, join(root, fileOf(join('pages/internal/editor', file), target) ?? '')),
    ).filter((target) => !target.startsWith('..'));
  return { atOnce: find(importAtOnce), later: find(/import\('([.#][^']+)'\)/g) };
}

function sectionOf(title: string): string[] {
  const sections = readFileSync(join(root, 'ARCHITECTURE.md'), 'utf8').split('\n## ');
  // The first line returned is the title itself. A missing heading gives an empty list, not an
  // error.
  return sections.find((section) => section.startsWith(`${title}\n`))?.split('\n') ?? [];
}

/** The innermost room around a file. */
function roomOf(file: string): string {
  const around = [...rooms.keys()].filter((room) => file.startsWith(`${room}/`));
  // The longest name wins: with rooms `pages` and `pages/styles`, a file in `pages/styles/`
  // belongs to the latter.
  return around.sort((one, other) => other.length - one.length)[0] ?? '';
}

function nameIn(cell: string): string {
  return cell.replace(/^`(.+)\/`$/, '$1');
}

/** What `import.meta.glob` finds by it. */
function patternOf(glob: string): RegExp {
  const parts: Record<string, string> = { '**/': '(?:.*/)?', '**': '.*', '*': '[^/]*', '.': '\\.', '{': '(?:', '}': ')', ',': '|' };
  return new RegExp(`^${glob.replace(/\*\*\/?|[*.{},]/g, (part) => parts[part] ?? part)}$`);
}
