/*
 * Runs a small web site on the loopback address and has the test service read its brand through
 * the real HTTP call. The tests put pages, style sheets and logos into one shared map from which
 * the site answers, so what one test leaves there is still served in the next. The first test
 * builds pages with the real style sheets of two CSS libraries in random colours; the other two
 * cover an odd logo address and a page that is gone.
 */
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { createRequire } from 'node:module';
import type { AddressInfo } from 'node:net';
import { colord } from 'colord';
import { afterAll, expect, test, vi } from 'vitest';
import type { SiteBrand } from '#contract/brand-kit-calls.ts';
import { brandKitsPath } from '#contract/brand-kits.ts';
import { proofOf } from '#contract/remote-call.ts';
import { startTestService } from '../../startTestService.ts';

// Set before the service starts, because the site that it is to read lies on 127.0.0.1.
vi.stubEnv('QZ_FETCH_PRIVATE', 'true');
// The first test counts on an empty voice, which is what `voiceOf` gives when no model answers.
vi.stubEnv('QZ_AI', 'off');
const service = await startTestService();
const ada = await service.signUp('ada@example.com');
/** What the site answers, by path. */
const files = new Map<string, [type: string, content: string]>();
/**
 * A path that is not in the map gives an empty type, and so status 404 with an empty body. Port 0
 * lets the system choose a free one.
 */
const site = createServer(({ url = '' }, response) => {
  const [type, content] = files.get(url) ?? ['', ''];
  response.writeHead(type ? 200 : 404, { 'content-type': type }).end(content);
}).listen(0, '127.0.0.1');
// The port is known only once the site listens, and `read` takes it from `site.address()`.
await new Promise((resolve) => site.once('listening', resolve));
afterAll(async () => {
  site.close();
  await service.close();
});

const require = createRequire(import.meta.url);
/**
 * Gives back the body whatever the status is, so a failure arrives as a value that a test can
 * compare.
 */
const read = async (): Promise<SiteBrand> => {
  const response = await fetch(new URL(`${brandKitsPath}fromsite`, service.url), {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...proofOf(ada) },
    body: JSON.stringify({ url: `http://127.0.0.1:${(site.address() as AddressInfo).port}/` }),
  });
  return response.json();
};

const logo = '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>';
files.set('/logo.svg', ['image/svg+xml', logo]);
files.set('/touch.svg', ['image/svg+xml', logo]);

/**
 * Saturation runs from 60 to 95 and lightness from 30 to 55, so the colour is far from grey, black
 * and white. Bulma takes the three numbers, Bootstrap the hex value.
 */
const random = () => {
  const [h, s, l] = [Math.round(Math.random() * 359), 60 + Math.round(Math.random() * 35), 30 + Math.round(Math.random() * 25)];
  return { h, s, l, hex: colord({ h, s, l }).toHex() };
};

const bootstrap = ({ hex }: ReturnType<typeof random>, font: string) => {
  const { r, g, b } = colord(hex).toRgb();
  // The style sheet writes its main colour in two ways: #0d6efd is 13, 110, 253. Both are
  // replaced, or the page would carry two main colours.
  const css = readFileSync(require.resolve('bootstrap/dist/css/bootstrap.css'), 'utf8')
    .replaceAll('#0d6efd', hex)
    .replaceAll(/13, ?110, ?253/g, `${r}, ${g}, ${b}`)
    .replace(/--bs-font-sans-serif: /, `--bs-font-sans-serif: "${font}", `);
  const page = `<nav class="navbar bg-body-tertiary"><a class="navbar-brand" href="/"><img src="logo.svg" alt="Acme"></a>
      <ul class="navbar-nav"><li class="nav-item"><a class="nav-link active" href="/">Home</a></li></ul></nav>
    <main class="container"><h1 class="display-4">Shoes for everybody</h1><p class="lead">We make them by hand.</p>
      <a class="btn btn-primary btn-lg" href="/shop">Shop</a> <button class="btn btn-outline-primary">More</button>
      <div class="card"><div class="card-body"><h5 class="card-title">Boots</h5><a href="/boots">See all boots</a></div></div></main>
    <footer class="bg-primary text-white p-4">Acme, Leeds</footer>`;
  return { css, page };
};

const bulma = ({ h, s, l }: ReturnType<typeof random>, font: string) => {
  // Here the main colour lies in three variables, one each for hue, saturation and lightness, and
  // each definition is replaced up to its semicolon.
  const css = readFileSync(require.resolve('bulma/css/bulma.css'), 'utf8')
    .replaceAll(/--bulma-primary-h: [^;]+/g, `--bulma-primary-h: ${h}deg`)
    .replaceAll(/--bulma-primary-s: [^;]+/g, `--bulma-primary-s: ${s}%`)
    .replaceAll(/--bulma-primary-l: [^;]+/g, `--bulma-primary-l: ${l}%`)
    .replaceAll(/--bulma-family-primary: /g, `--bulma-family-primary: "${font}", `);
  const page = `<nav class="navbar"><div class="navbar-brand"><a class="navbar-item" href="/"><img src="logo.svg" alt="Acme"></a></div></nav>
    <section class="hero is-primary"><div class="hero-body"><p class="title">Shoes for everybody</p></div></section>
    <section class="section"><h1 class="title">By hand</h1><p>We make them in Leeds.</p>
      <button class="button is-primary">Shop</button><button class="button">More</button></section>`;
  return { css, page };
};

test.each([
  ['Bootstrap', bootstrap],
  ['Bulma', bulma],
] as const)('a page built with %s gives its main colour and its font', async (_name, build) => {
  // Two of the names have a space, so a family name must come back whole and without its quotes.
  for (const font of ['Lora', 'Open Sans', 'Work Sans']) {
    const main = random();
    const { css, page } = build(main, font);
    files.set('/site.css', ['text/css', css]);
    files.set('/', [
      'text/html',
      `<!doctype html><html><head><title>Shoes for everybody | Acme</title><meta property="og:site_name" content="Acme">
        <link rel="stylesheet" href="site.css"><link rel="apple-touch-icon" href="touch.svg"></head><body>${page}</body></html>`,
    ]);
    // The next round overwrites the same two paths, so the reading has to end first.
    const brand = await read();
    const [first = ''] = brand.colors;
    const off = colord(first).toRgb();
    const wanted = colord(main.hex).toRgb();
    // The furthest of the three channels may be off by 7 of 255. The message names the colours,
    // since a random one could not be found again after a failure.
    expect(
      Math.max(Math.abs(off.r - wanted.r), Math.abs(off.g - wanted.g), Math.abs(off.b - wanted.b)),
      `${main.hex}: ${brand.colors}`,
    ).toBeLessThan(8);
    // The title says more than the name, "Shoes for everybody | Acme", yet just "Acme" is
    // expected.
    expect(brand).toMatchObject({ name: 'Acme', voice: '', logo: { name: 'logo.svg' }, logoIcon: { name: 'icon' } });
    expect(brand.fonts[0]).toBe(font);
  }
});

test('a logo whose address has a stray percent sign does not keep a site from being read', async () => {
  // "%.s" is no valid escape, so `decodeURIComponent` would throw on this address. The name is
  // expected with its sign as it stands.
  files.set('/', ['text/html', '<title>Acme</title><header><img src="100%.svg" alt="Acme logo"></header>']);
  files.set('/100%.svg', ['image/svg+xml', logo]);
  expect(await read()).toMatchObject({ name: 'Acme', logo: { name: '100%.svg' } });
});

test('a site that cannot be read says why', async () => {
  // The test before left a page at this path; without it the site answers 404.
  files.delete('/');
  expect(await read()).toEqual({ error: 'This address answers with status 404.' });
});
