import { randomBytes } from 'node:crypto';
import { createReadStream, existsSync } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join, sep } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { readRange } from '#contract/byte-range.ts';
import { fileTypeOf } from '#contract/file-type.ts';
import type { BridgeSnapshot } from '#contract/main/bridge.ts';
import { initialSharedValues } from '#contract/main/shared-values.ts';
import { pagePolicy } from '#contract/page-policy.ts';
import { pageOrigin, refusal } from './guard.ts';
import { passOn } from './page-sources.ts';

/** Serves the page files to our own browser, and to nobody else. */
export class PageServer {
  /** What the browser's cookie must hold. */
  readonly secret = randomBytes(32).toString('base64url');
  readonly http = createServer((request, response) => {
    this.answer(request, response).catch((error) => {
      if (!response.headersSent) response.writeHead(error.code === 'ENOENT' ? 404 : 500);
      response.end();
    });
  });
  private readonly folders = new Map<string, string>();
  /** Open pages go on asking for the scripts of the root that they came from. */
  private readonly assetFolders: string[] = [];
  /** What each page is given, and a window's page that asks the service ahead. */
  snapshot = (_asksAhead: boolean): BridgeSnapshot => ({ values: initialSharedValues });
  /** What lets each window go on that still waits, by its ticket. */
  private readonly gates = new Map<string, { isOpen: Promise<void>; open(): void }>();
  private firstPage = '';

  constructor(
    private pagesFolder: string,
    /** The address of a server that has the pages as they are written, for developers. */
    private readonly sources = '',
  ) {}

  /** Known once it listens. */
  get port(): number {
    return (this.http.address() as AddressInfo).port;
  }

  async listen(): Promise<void> {
    await new Promise<void>((resolve, reject) => this.http.once('error', reject).listen(0, '127.0.0.1', resolve));
  }

  /** The address at which a window waits until it is prepared, before it goes on to `page`, or to the first page of all. */
  gateAddress(ticket: string, page = ''): string {
    let open = () => {};
    const isOpen = new Promise<void>((resolve) => {
      open = resolve;
    });
    this.gates.set(ticket, { isOpen, open });
    return `${pageOrigin}/shell/gate?${new URLSearchParams({ ticket, page })}`;
  }

  /** Lets a window load its page: until then it lacks its key, and the first one also the browser's cookie and permissions. */
  openGate(ticket: string, firstPage = this.firstPage): void {
    this.firstPage = firstPage;
    this.gates.get(ticket)?.open();
    this.gates.delete(ticket);
  }

  /** Lets pages load the files of a folder, as pictures; answers the address that stands for the folder, with a slash at its end. */
  serveFolder(folder: string): string {
    const address = `/folders/${randomBytes(9).toString('base64url')}/`;
    this.folders.set(address, folder);
    return address;
  }

  /** Takes the pages and their images from another folder of code. */
  useRoot(root: string): void {
    this.pagesFolder = join(root, 'pages');
    this.folders.set('/images/', join(root, 'images'));
    this.assetFolders.unshift(this.pagesFolder);
  }

  stopServingFolder(address: string): void {
    this.folders.delete(address);
  }

  close(): void {
    this.http.close();
    this.http.closeAllConnections();
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const address = new URL(request.url ?? '/', pageOrigin);
    if (address.pathname === '/shell/gate') return this.answerGate(address, response);
    if (refusal(request.headers, this.secret, false) || request.method !== 'GET') return void response.writeHead(403).end();
    const path = decodeURIComponent(address.pathname);
    const isOfWindow = request.headers['sec-fetch-dest'] === 'document';
    if (this.sources && ![...this.folders.keys()].some((folder) => path.startsWith(folder)))
      return passOn(this.sources, request, response, (page) => this.sendPage(page, isOfWindow, response));
    const file = this.fileOf(path);
    if (!file) return void response.writeHead(404).end();
    // A project file can hold a script, which 'self' would let a page or a worker run.
    const isForeignScript = path.startsWith('/folders/') && fileTypeOf(file).includes('javascript');
    response.setHeader('content-type', isForeignScript ? 'text/plain' : fileTypeOf(file));
    response.setHeader('x-content-type-options', 'nosniff');
    if (file.startsWith(this.pagesFolder) && file.endsWith('.html'))
      return this.sendPage(await readFile(file, 'utf8'), isOfWindow, response);
    // What others made may be shown, but runs no script beside our pages.
    if (!file.startsWith(this.pagesFolder)) response.setHeader('content-security-policy', 'sandbox');
    // The build names these files after their content.
    response.setHeader('cache-control', address.pathname.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache');
    await sendContent(file, request, response);
  }

  private async answerGate({ searchParams }: URL, response: ServerResponse): Promise<void> {
    await this.gates.get(searchParams.get('ticket') ?? '')?.isOpen;
    const target = new URL(searchParams.get('page') || this.firstPage, `${pageOrigin}/`);
    const location = target.origin === pageOrigin ? target.href : pageOrigin;
    response.writeHead(302, { location, 'cache-control': 'no-store' }).end();
  }

  private sendPage(page: string, isOfWindow: boolean, response: ServerResponse): void {
    // Any other page would leave unread what it was told: only these have a script that runs before all others.
    const asksAhead = isOfWindow && page.includes('<script async ');
    const values = JSON.stringify(this.snapshot(asksAhead)).replaceAll('<', '\\u003c');
    response.setHeader('content-type', 'text/html; charset=utf-8');
    response.setHeader('cache-control', 'no-store');
    response.setHeader('content-security-policy', contentSecurityPolicy);
    response.end(page.replace('<head>', () => `<head><script id="main-process" type="application/json">${values}</script>`));
  }

  private fileOf(path: string): string | undefined {
    const [address, served] = [...this.folders].find(([address]) => path.startsWith(address)) ?? ['/', this.folderOf(path)];
    const file = join(served, path.slice(address.length));
    return file.startsWith(served + sep) && !file.includes('\0') ? file : undefined;
  }

  private folderOf(path: string): string {
    const isShared = this.assetFolders.length > 1 && path.startsWith('/assets/');
    return (isShared && this.assetFolders.find((folder) => existsSync(join(folder, path)))) || this.pagesFolder;
  }
}

/** All of it, or the range that a player asks for: only so can one jump in a long video. */
async function sendContent(file: string, { headers }: IncomingMessage, response: ServerResponse): Promise<void> {
  const { size } = await stat(file);
  response.setHeader('accept-ranges', 'bytes');
  const range = readRange(headers.range, size);
  if (range && range.start > range.end) return void response.writeHead(416, { 'content-range': `bytes */${size}` }).end();
  if (range) {
    response.statusCode = 206;
    response.setHeader('content-range', `bytes ${range.start}-${range.end}/${size}`);
  }
  response.setHeader('content-length', range ? range.end - range.start + 1 : size);
  await pipeline(createReadStream(file, range), response);
}

const contentSecurityPolicy = `${pagePolicy}; frame-ancestors 'self'`;
