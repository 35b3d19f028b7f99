import { chmodSync, copyFileSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { run, step } from './progress.mjs';
import { setUp } from './setup.mjs';

// "npm run server [FILE]" packs the service for a server: the build, the packages that it loads, and Node itself. No Chromium.
if (process.platform !== 'linux') {
  console.error('The server runs on Linux, and its package is made there: run this on the server itself, or on a Linux computer like it.');
  process.exit(1);
}
const root = join(import.meta.dirname, '..');
const [file = 'quazel-server.tar.gz'] = process.argv.slice(2);
const target = resolve(process.env.INIT_CWD ?? '', file);
const build = await setUp();
const folder = mkdtempSync(join(tmpdir(), 'quazel-server-'));
try {
  mkdirSync(join(folder, 'bin'));
  copyFileSync(process.execPath, join(folder, 'bin', 'node'));
  chmodSync(join(folder, 'bin', 'node'), 0o755);
  const parts = [
    ...['-C', folder, 'bin'],
    ...['-C', build, 'node', 'pages', 'images', 'package.json'],
    ...[
      '-C',
      join(root, 'scripts', 'server'),
      'Caddyfile',
      'caddy',
      'quazel.service',
      'install.sh',
      'quazel.sh',
      'fail2ban.conf',
      'caddy.conf',
    ],
    ...['-C', root, ...findPackages()],
  ];
  await step('Packing the server', () => run('tar', ['--transform', 's,^,quazel/,S', '--exclude', '*.map', '-caf', target, ...parts]));
  console.log(
    `${target} has ${Math.round(statSync(target).size / 2 ** 20)} MB. Unpacked on a server, "quazel/install.sh NAME" starts it there.`,
  );
  // Debian's own package of Node has half of it in libraries beside it.
  if (/true/i.test(String(Reflect.get(process.config.variables, 'node_shared'))))
    console.warn('It needs the package "nodejs" there, in the same version as here: or pack it with a Node from nodejs.org.');
} finally {
  rmSync(folder, { recursive: true });
}

/** The folders of the packages that the built service loads while it runs, with all that those need. */
function findPackages() {
  /** @type {Record<string, { dependencies?: object, optionalDependencies?: object, peerDependencies?: object, peerDependenciesMeta?: Record<string, { optional?: boolean }> }>} */
  const known = JSON.parse(readFileSync(join(root, 'package-lock.json'), 'utf8')).packages;
  /** @type {Set<string>} */
  const found = new Set();
  /** @param {string} name @param {string} from */
  const visit = (name, from) => {
    const path = locate(name, from);
    // One for another system is missing.
    if (!path || found.has(path) || !existsSync(join(root, path))) return;
    found.add(path);
    const { dependencies, optionalDependencies, peerDependencies = {}, peerDependenciesMeta } = known[path] ?? {};
    const peers = Object.keys(peerDependencies).filter((name) => !peerDependenciesMeta?.[name]?.optional);
    for (const needed of [...Object.keys({ ...dependencies, ...optionalDependencies }), ...peers]) visit(needed, path);
  };
  /** Finds a package beside the one that needs it, or above. @param {string} name @param {string} from @returns {string | undefined} */
  const locate = (name, from) => {
    const path = `${from && `${from}/`}node_modules/${name}`;
    if (known[path]) return path;
    return from ? locate(name, from.replace(/\/?node_modules\/(@[^/]+\/)?[^/]+$/, '')) : undefined;
  };
  const { dependencies = {} } = known[''] ?? {};
  for (const name of Object.keys(dependencies)) if (isLoaded(name)) visit(name, '');
  return [...found].filter((path) => ![...found].some((other) => path.startsWith(`${other}/`)));
}

/** What is not built in, and what the service reads as files. @param {string} name */
function isLoaded(name) {
  const whole = [
    '@ai-sdk/openai-compatible',
    '@photostructure/sqlite',
    'ai',
    'css-tree',
    'openid-client',
    'piscina',
    'sharp',
    'web-push',
    'werift',
  ];
  const read = ['@tabler/icons', 'aws-icons', 'pdfjs-dist', 'three'];
  return whole.includes(name) || read.includes(name) || /^@(fontsource|iconify-json)\//.test(name);
}
