/*
 * Puts markup through the sanitisers and judges what comes out in three ways: by letting it live
 * in the document, by searching its text and attributes, and by comparing it with an exact result.
 * The list `attacks` serves the first two. The tests after them say what has to survive, such as
 * the look of rich text, the layout of a user's block and the references inside a drawing. For
 * `sanitiseShown` the browser's own record of requests is read. Several tests fill the one
 * `document.body` that they share, so each sets up what it looks at.
 */
import { expect, test } from 'vitest';
import { safeMessageHtml, sanitise, sanitiseShown, sanitizeHTML, sanitizeHTMLTags, sanitizeSvgData } from './sanitise.ts';

/**
 * Some entries change their shape only when a parser closes or moves elements, as those with
 * `<math>`, `<noscript>` and `<template>` do. Others spell `javascript:` with a tab, a control
 * character or `&colon;`, and one breaks off inside its tag. A new entry is picked up by both
 * tests below.
 */
const attacks = [
  '<script>run()</script>',
  '<script src="https://evil.example/a.js"></script>',
  '<img src=x onerror=run()>',
  '<img src="x" onerror="run()" ',
  '<svg onload=run()>',
  '<svg><script>run()</script></svg>',
  '<svg><a xlink:href="javascript:run()"><text>a</text></a></svg>',
  '<svg><animate attributeName=href values=javascript:run() /><a id=x><text>a</text></a></svg>',
  '<svg><set attributeName="onmouseover" to="run()"/></svg>',
  '<svg><foreignObject><iframe src="javascript:run()"></iframe></foreignObject></svg>',
  '<svg><use href="data:image/svg+xml,<svg id=x onload=run()>#x" /></svg>',
  '<math><mtext><table><mglyph><style><!--</style><img title="--&gt;&lt;img src=x onerror=run()&gt;">',
  '<svg></p><style><a id="</style><img src=1 onerror=run()>">',
  '<noscript><p title="</noscript><img src=x onerror=run()>">',
  '<a href="javascript:run()">a</a>',
  '<a href=" &#14; jav&#x09;ascript:run()">a</a>',
  '<a href="data:text/html,<script>run()</script>">a</a>',
  '<a href="vbscript:run()">a</a>',
  '<iframe srcdoc="<script>run()</script>"></iframe>',
  '<object data="javascript:run()"></object><embed src="javascript:run()">',
  '<form action="javascript:run()"><button formaction="javascript:run()">a</button></form>',
  '<base href="https://evil.example/">',
  '<meta http-equiv="refresh" content="0;url=https://evil.example/">',
  '<link rel="stylesheet" href="https://evil.example/a.css">',
  '<body onload=run()>',
  '<details open ontoggle=run()>',
  '<input autofocus onfocus=run()>',
  '<template><img src=x onerror=run()></template>',
  '<form><math><mtext></form><form><mglyph><style></math><img src onerror=run()>',
  '<svg><title><style><img title="</style><img src onerror=run()>">',
  '<math><annotation-xml encoding="text/html"><img src=x onerror=run()></annotation-xml></math>',
  '<math><maction actiontype="statusline" xlink:href="javascript:run()">a</maction></math>',
  '<select><template><style><!--</style><a rel="--></style></template></select><img src=x onerror=run()>">',
  '<div><template shadowrootmode="open"><img src=x onerror=run()></template></div>',
  '<textarea><img title="</textarea><img src=x onerror=run()>"></textarea>',
  '<xmp><img src=x onerror=run()></xmp><noembed><img src=x onerror=run()></noembed><plaintext><img src=x onerror=run()>',
  '<a href="java\nscript:run()">a</a><a href="\u0001javascript:run()">b</a><a href="javascript&colon;run()">c</a>',
  '<a href=" data:text/html;base64,PHNjcmlwdD4=">a</a><a href="blob:https://a/b">b</a><a href="file:///etc/passwd">c</a>',
  '<svg><a><animate attributeName=href to=javascript:run() begin=0s /><text>a</text></a></svg>',
  '<svg><a><set attributeName=xlink:href to=javascript:run() /><text>a</text></a></svg>',
  '<svg><animateTransform onbegin=run() attributeName=transform /></svg>',
  '<svg><image xlink:href="javascript:run()" onload=run() /><feImage xlink:href="javascript:run()"/></svg>',
  '<video poster=javascript:run()><source onerror=run()></video><audio src onerror=run()></audio>',
  '<button popovertarget=x commandfor=x command=show-modal>a</button><div id=x popover onbeforetoggle=run()>b</div>',
  '<img srcset="x 1x" sizes="1px" onerror=run()><marquee onstart=run()>a</marquee><x tabindex=1 autofocus onfocus=run()>b</x>',
  '<svg><style>a{content:"\\3c/style\\3e\\3cimg src=x onerror=run()\\3e"}</style></svg>',
];

// Inline handlers look up names in the global scope, so `run` has to be there. Its mark is an
// attribute of the body itself, which stays when `innerHTML` is replaced.
Object.assign(globalThis, { run: () => document.body.setAttribute('data-harm', '') });

// A script that comes in through `innerHTML` is not run by the browser, so this test alone would
// not notice one that is left. The search by pattern below does.
test('nothing runs when the page shows what is left', async () => {
  document.body.innerHTML = attacks.flatMap((attack) => [sanitise(attack), sanitizeSvgData(attack)]).join('');
  // A handler such as the `onmouseover` that `<set>` would add stays silent until its event comes.
  for (const element of document.querySelectorAll('a, button')) element.dispatchEvent(new MouseEvent('mouseover', { bubbles: true }));
  // Pictures that fail to load and animations that begin report later, not while the markup is put
  // in.
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(document.body.hasAttribute('data-harm')).toBe(false);
});

/**
 * `action=` also finds `formaction=`. The `\b` after `animate` lets `<animateTransform` pass,
 * which may stay as long as it has no handler. Of the `data:` addresses only text and SVG count,
 * since pictures such as PNG are allowed.
 */
const harmful =
  /commandfor|popovertarget|blob:|file:|<(?:script|iframe|object|embed|base|meta|link|foreignobject|set|animate\b)|javascript:|vbscript:|data:text|srcdoc|action=|data:image\/svg/i;

for (const attack of attacks) {
  test(`${attack} does no harm`, () => {
    // `sanitizeHTML` cannot stand in this row: it takes away bare tags alone, so a `<script
    // src=…>` would remain.
    for (const clean of [sanitise, sanitizeHTMLTags, safeMessageHtml, sanitizeSvgData]) {
      const markup = clean(attack);
      expect(markup).not.toMatch(harmful);
      // Parsed once more, because what counts is the elements that a browser makes of the text.
      // Handlers are sought among the attribute names, as `onerror=` inside the value of a `title`
      // is only words.
      const { body } = new DOMParser().parseFromString(markup, 'text/html');
      const handlers = [...body.querySelectorAll('*')].flatMap((element) =>
        element.getAttributeNames().filter((name) => name.startsWith('on')),
      );
      expect(handlers).toEqual([]);
    }
  });
}

/**
 * One own name costs the whole attribute: `a editor-cover` goes together with its `a`.
 * `name="cookie"` is no name of ours, but DOMPurify drops names that would hide a property of
 * `document`. A style that mentions `position` or has a backslash is written anew by the browser,
 * hence the added semicolon in `color: red;` and the empty `style=""`; other styles keep their
 * spelling.
 */
const inThePage = [
  {
    what: 'names of our own parts',
    markup: '<b id="qz_main" class="a editor-cover" name="qzBoardToolbar">a</b><img name="cookie"><label for="qzDelete">b</label>',
    clean: '<b>a</b><img><label>b</label>',
  },
  {
    what: 'a place over the page',
    markup: '<p style="position: fixed; inset: 0px; color: red">a</p>',
    clean: '<p style="inset: 0px; color: red;">a</p>',
  },
  { what: 'a place, escaped', markup: '<p style="p\\6fsition: fixed">a</p>', clean: '<p style="">a</p>' },
  { what: 'rules for the page', markup: 'a<style>* { display: none }</style>b', clean: 'ab' },
  { what: 'forms', markup: '<form>a<button>b</button></form>', clean: 'a<button>b</button>' },
  {
    what: 'links',
    markup: '<a href="https://a.example" target="_self">a</a><a href="/editor.html?file=x">b</a>',
    clean: '<a href="https://a.example" target="_blank" rel="noopener noreferrer">a</a><a target="_blank" rel="noopener noreferrer">b</a>',
  },
  {
    what: 'the look of rich text',
    markup:
      '<p style="text-align:center;font:12px/1.5 Inter"><font color="#f00">a</font> <span style="background:#ff0;color:rgba(0,0,0,.5)">b</span></p>',
  },
  {
    what: 'all that an editor of rich text writes',
    markup:
      '<h2 dir="rtl">a</h2><blockquote>b<br>c</blockquote><pre><code class="hljs-name">d &lt; e</code></pre><hr><ol start="3" type="a"><li><u>f</u><s>g</s><sub>h</sub><sup>i</sup><mark>j</mark></li></ol>',
  },
  {
    what: 'a drawing with its gradient',
    markup:
      '<svg viewBox="0 0 9 9"><defs><linearGradient id="g"><stop offset="1" stop-color="#f00"></stop></linearGradient></defs><path d="M0 0h9" fill="url(#g)"></path></svg>',
  },
  {
    what: 'film and sound',
    markup:
      '<video src="https://a.example/a.mp4" controls="" poster="https://a.example/a.png"></video><audio src="blob.mp3" controls=""></audio>',
  },
  {
    what: 'lists, tables and pictures',
    markup:
      '<ul><li>a</li></ul><table><tbody><tr><td colspan="2">b</td></tr></tbody></table><img src="data:image/png;base64,AAAA" alt="c">',
  },
];

// An entry without `clean` must come back letter for letter. It is therefore written as the
// browser serialises it, for example with `controls=""` and closing tags.
for (const { what, markup, clean = markup } of inThePage) {
  test(`in the page: ${what}`, () => expect(sanitise(markup)).toBe(clean));
}

test("a user's block keeps style sheets, forms and layout, and loses fonts and embedded content", () => {
  // The parser would move a style sheet at the very beginning into the head; `FORCE_BODY` keeps it
  // in the result. The names `qz1` and `_top` stay, since the hooks for pages are not added here.
  const block =
    '<style>.a { position: fixed }</style><form class="a"><input name="qz1"><a href="https://a.example" target="_top">b</a></form>';
  // Unlike in a page, `<font>` is forbidden here, and its words go with it because it is listed in
  // `ADD_FORBID_CONTENTS`.
  expect(sanitizeHTMLTags(`${block}<font>lost</font><object>lost</object>`)).toBe(block);
});

// The pattern wants `>` right after the name, so `<script src="d">` stays while its closing tag
// goes. The words between the tags, `b` and `c`, are left.
test('only bare tags of a document go', () => {
  expect(sanitizeHTML('<html><body>a<script>b</script><font>c</font><script src="d"></script><p>e</p></body></html>')).toBe(
    'abc<script src="d"><p>e</p>',
  );
});

/**
 * Other elements lose their tags and keep their words, but a style sheet goes with its text. The
 * address is trimmed before its scheme is tested, so the space before `mailto:` does no harm,
 * while `ftp:` leaves plain text. `&lt;` is decoded by the parser and escaped again on the way
 * out.
 */
const messages = [
  { html: undefined, safe: '' },
  { html: '1 &lt; 2<br/><b>bold</b><!-- no --><img src="a.png">', safe: '1 &lt; 2<br>bold' },
  {
    html: '<a href=" mailto:a@b.example" class="x"><i>a</i></a>',
    safe: '<a href="mailto:a@b.example" target="_blank" rel="noopener noreferrer">a</a>',
  },
  { html: '<a href="ftp://a.example">a</a><style>b</style>', safe: 'a' },
];

for (const { html, safe } of messages) test(`a message of ${html}`, () => expect(safeMessageHtml(html)).toBe(safe));

test('two copies of an SVG live side by side, and its rules stay inside', () => {
  const svg = `<?xml version="1.0"?><svg xmlns="http://www.w3.org/2000/svg"><defs><style>.a{fill:url(#g)} p{color:#00f} #s{stroke:#abc}} p{color:red}</style>
    <linearGradient id="g"><stop stop-color="#abc"/></linearGradient><path id="s" d="M0 0"/></defs><use href="#s"/><rect class="a b" style="fill:url('#g')"/></svg>`;
  document.body.innerHTML = `<p>text</p>${sanitizeSvgData(svg)}${sanitizeSvgData(svg)}`;
  const ids = [...document.querySelectorAll('[id]')].map(({ id }) => id);
  // Each copy brings two ids, `g` and `s`. Four different ones mean that every call has made a
  // suffix of its own.
  expect(ids.length).toBe(4);
  expect(new Set(ids).size).toBe(4);
  for (const picture of document.querySelectorAll('svg')) {
    const gradient = picture.querySelector('linearGradient')?.id;
    const [path, rectangle, use] = ['path', 'rect', 'use'].map((name) => picture.querySelector(name) as SVGElement);
    expect(use?.getAttribute('href')).toBe(`#${path?.id}`);
    // `#abc` is short for `#aabbcc`, which is 170, 187 and 204. The rule `#s` finds the path only
    // if selector and id got the same suffix.
    expect(getComputedStyle(path as SVGElement).stroke).toBe('rgb(170, 187, 204)');
    expect(rectangle?.style.fill).toContain(`#${gradient}`);
    // Without its own style the rectangle shows what the rule `.a` gives it. That rule reaches it
    // only because the style sheet was moved out of `<defs>`: a scope covers the parent of its
    // sheet.
    rectangle?.removeAttribute('style');
    expect(getComputedStyle(rectangle as SVGElement).fill).toContain(`#${gradient}`);
  }
  // The paragraph stands outside both drawings, so neither rule for `p` may change the colour that
  // it inherits.
  expect(getComputedStyle(document.querySelector('p') as Element).color).toBe(getComputedStyle(document.body).color);
  expect(sanitizeSvgData('no picture')).toBe('');
  const link = '<svg><a href="https://a.example"><text>a</text></a><a href="editor.html"><text>b</text></a></svg>';
  const opens = 'target="_blank" rel="noopener noreferrer"';
  expect(sanitizeSvgData(link)).toBe(`<svg><a href="https://a.example" ${opens}><text>a</text></a><a ${opens}><text>b</text></a></svg>`);
});

// The entries name a file in the different ways that make a browser load it: attributes, child
// elements, styles, filters and masks, also with an escaped `url` or without a scheme.
test.each([
  '<img src="https://127.0.0.1:40009/a.png" srcset="https://127.0.0.1:40009/b.png 2x">',
  '<p style="color: red; background: url(https://127.0.0.1:40009/a.png)">Hello</p>',
  '<p style="background-image: u\\72l(//127.0.0.1:40009/a.png)">Hello</p>',
  '<picture><source srcset="https://127.0.0.1:40009/a.png"><img src="//127.0.0.1:40009/a.png"></picture>',
  '<video src="https://127.0.0.1:40009/a.mp4" poster="https://127.0.0.1:40009/a.png" autoplay></video>',
  '<video><source src="https://127.0.0.1:40009/a.mp4"></video><audio controls><source src="https://127.0.0.1:40009/a.mp3"></audio>',
  '<video crossorigin><track default src="https://127.0.0.1:40009/a.vtt"></video><input type="image" src="https://127.0.0.1:40009/a.png">',
  '<svg><image href="https://127.0.0.1:40009/a.png" width="9" height="9"/><image xlink:href="//127.0.0.1:40009/b.png" width="9" height="9"/></svg>',
  '<svg><filter id="f"><feImage href="https://127.0.0.1:40009/a.png"/></filter><path d="M0 0h9v9z" filter="url(#f)"/></svg>',
  '<svg><path d="M0 0h9v9z" mask="url(https://127.0.0.1:40009/a.svg#m)" filter="u\\72l(https://127.0.0.1:40009/b.svg#f)"/></svg>',
])('what is shown asks no other host: %s', async (markup) => {
  // There is room for the first 250 alone.
  performance.clearResourceTimings();
  const shown = document.createElement('div');
  shown.innerHTML = sanitiseShown(markup);
  // Backgrounds, filters and masks are fetched only for what is rendered, so the markup has to
  // stand in the document.
  document.body.append(shown);
  // It is refused at once, as whatever was asked for before it.
  shown.append(Object.assign(new Image(), { src: 'https://127.0.0.1:40009/last' }));
  // Takes the first word of the path, so `a.png` counts as `a`; requests to elsewhere add nothing
  // to the list.
  const asked = () => performance.getEntriesByType('resource').flatMap(({ name }) => /:40009\/(\w+)/.exec(name)?.[1] ?? []);
  // An empty list would prove nothing, as requests are recorded with a delay. Once `last` is
  // there, those made before it should be, too.
  await expect.poll(asked).toContain('last');
  expect([asked(), shown.querySelector('[autoplay]')]).toEqual([['last'], null]);
  shown.remove();
});

test('a part of a shown drawing that is filled by another one stays so', () => {
  const shown = document.createElement('div');
  shown.innerHTML = sanitiseShown('<svg><path style="fill:url(#g)"/><path style="fill:url(https://a.example/a.svg#g)"/></svg>');
  // The browser writes the address with quotes. After `url(` the pattern `elsewhere` looks for a
  // `#`, with or without a quote before it; the second path has `https` there and loses its fill.
  expect(Array.from(shown.querySelectorAll('path'), ({ style }) => style.fill)).toEqual(['url("#g")', '']);
});
