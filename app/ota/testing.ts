/*
 * Plays the publishing side for tests: it makes keys, writes small builds, runs the real pack tool
 * on them and serves the result over HTTP. Everything lies in one temporary folder, which goes
 * away with the server when the test ends. `begin` has to finish before anything is published,
 * because the manifests need both the address and the key that it sets.
 */
import { once } from 'node:events';
import { createReadStream, mkdirSync, mkdtempSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { onTestFinished } from 'vitest';
import { isFile, rmrf } from './disk.ts';
import type { PackKind } from './ota-core.ts';
import { runPackTool } from './tools/ota-tool.ts';

/** A developer with a new key, and a host on this machine that serves `www/`, for tests. */
export class Publisher {
  readonly home = mkdtempSync(join(tmpdir(), 'quazel-release-'));
  readonly www = join(this.home, 'www');
  /**
   * Holds the paths in the order they were asked for, including those answered with 404. Tests may
   * empty it to look at a single step.
   */
  readonly requests: string[] = [];
  /** Answers in place of the file of that path. */
  readonly routes: Record<string, (response: ServerResponse) => void> = {};
  url = '';
  publicKey = '';
  private readonly server = createServer(({ url = '' }, response) => this.answer(url, response));

  /** One that ends with the test. */
  static async start(): Promise<Publisher> {
    const publisher = new Publisher();
    // Registered before `begin`, so that the folder is removed even if the server or the key
    // generation fails.
    onTestFinished(() => publisher.end());
    await publisher.begin();
    return publisher;
  }

  async begin(): Promise<void> {
    // Port 0 has the system pick a free one, so publishers can run side by side. The address is
    // known only once the server listens.
    await once(this.server.listen(0, '127.0.0.1'), 'listening');
    this.url = `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
    await this.run('', 'keygen');
    this.publicKey = this.key('public');
  }

  end(): void {
    // `close` alone would wait for connections that clients keep open.
    this.server.close().closeAllConnections();
    rmrf(this.home);
  }

  key(half: 'public' | 'private'): string {
    return readFileSync(join(this.home, '.quazel', 'ota', `${half}.pem`), 'utf8');
  }

  run(appDir: string, ...words: string[]): Promise<string> {
    return runPackTool(words, {
      home: this.home,
      appDir,
      checkout: join(this.home, 'checkout'),
      publicKey: this.publicKey,
      remark: () => {},
    });
  }

  /** Writes files below `home/folder`, and answers that folder. */
  write(folder: string, files: Record<string, string | Buffer>): string {
    // Files that are not named stay as they are, so a second call can change one file of an
    // existing build, such as its `package.json`.
    for (const [name, content] of Object.entries(files)) {
      const path = join(this.home, folder, name);
      mkdirSync(dirname(path), { recursive: true });
      writeFileSync(path, content);
    }
    return join(this.home, folder);
  }

  /** A tiny build of shell 1.0, whose main module and image hold its name. */
  build(name: string, files: Record<string, string> = {}): string {
    const content = { 'node/main.js': `export const name = '${name}';`, 'pages/a.html': '', 'images/logo.svg': name };
    // The given files come last and replace the defaults of the same name, which is how a test
    // gets a broken main module.
    return this.write(name, { 'package.json': '{"version":"1.0","type":"module"}', ...content, ...files });
  }

  /** Packs, signs and uploads; answers the files. */
  async publish(appDir: string, kind: PackKind, version: string, ...options: string[]): Promise<{ zip: string; manifest: string }> {
    const { file: zip, hash } = JSON.parse(await this.run(appDir, 'pack', kind, '--version', version, '--out', this.www));
    const [manifest, url] = [join(this.www, kind, 'manifest.json'), `${this.url}/Quazel-${kind}-${version}.zip`];
    // Turns the members into command-line words, such as `--kind code --version 1.1`. The zip and
    // its hash come from the output of the `pack` run above.
    const given = Object.entries({ kind, version, zip, hash, url, out: manifest }).flatMap(([name, value]) => [`--${name}`, value]);
    await this.run(appDir, 'manifest', ...given, ...options);
    return { zip, manifest };
  }

  private answer(path: string, response: ServerResponse): void {
    this.requests.push(path);
    response.setHeader('access-control-allow-origin', '*');
    const file = join(this.www, path);
    // A route wins over a file of the same path. A path with neither, such as those below `/gone`,
    // gets a 404.
    if (this.routes[path]) this.routes[path](response);
    else if (isFile(file)) createReadStream(file).pipe(response.setHeader('content-length', statSync(file).size));
    else response.writeHead(404).end();
  }
}
