import { embeddedCodePath } from '#contract/embedded-code.ts';
import { emptyArtifact, writeArtifactRecord } from '#contract/powerups/artifact/record.ts';
import { QZ_Artifact_ID } from '#editor/powerups/artifact/QZ_Artifact_ID.ts';
import { aroundPage, withArtifactRuntime } from '#service/managers/artifacts/page.ts';
import { amount, type Benchmark, elapsed } from './benchmark.ts';
import { openEditor, painted, until } from './support/editor.ts';

const service = new URLSearchParams(location.search).get('service') ?? '';

/** Each has a host of its own, and with it a process. */
const pages = Array.from(
  { length: amount(20, 3) },
  (_, index) => `<!doctype html><html><head><title>Vote ${index}</title>
<style>body { font: 16px system-ui } button { display: block; width: 100%; margin: 8px 0; padding: 12px }</style></head>
<body><h1>Vote ${index}</h1>${Array.from({ length: 12 }, (_, option) => `<button>Option ${option}</button>`).join('')}
<script>globalThis.quazel?.onState((state) => { document.querySelector('h1').dataset.votes = Object.keys(state).length; });</script></body></html>`,
);

/** Sends each code to the service, which answers with the address where it runs. */
const offer = (codes: readonly string[]) =>
  Promise.all(
    codes.map(async (code) => {
      const headers = { 'Content-Type': 'application/json' };
      const reply = await fetch(new URL(embeddedCodePath, service), { method: 'POST', headers, body: JSON.stringify({ code }) });
      return reply.text();
    }),
  );

const place = (index: number) => ({ left: (index % 5) * 420, top: Math.floor(index / 5) * 340 });
const pointer = { ...emptyArtifact.pointer, path: 'p', entry: 'index.html', token: 't', rev: 1 };
const tiles = pages.map((_, index) => {
  const { left, top } = place(index);
  const data = writeArtifactRecord({ ...emptyArtifact, pointer: { ...pointer, cid: `c${index}` } });
  return `<component type="QZ_Artifact_ID" eid="c${index}" cid="c${index}" x="${left}" y="${top}" w="400" h="320"><settings><property name="artifactData" type="String">${data}</property></settings></component>`;
});
const board = `<component type="Page" w="0" h="0"><settings></settings><children>${tiles.join('')}</children></component>`;

let addresses: readonly string[] = [];
// No model has written them, so the service has stored none.
QZ_Artifact_ID.prototype.getArtifactURL = function () {
  return addresses[Number(this.cid.slice(1))] ?? '';
};

const editor = await openEditor();
editor.SCALE = 0.4;

async function clear(): Promise<void> {
  editor.clear();
  await painted();
}

async function open(): Promise<void> {
  await editor.show(board);
  await editor.whenLoaded(60_000);
  await painted();
  const running = '.artifact-view:has(> :is(.is-leaving, [hidden]).artifact-placeholder) > iframe';
  // An artifact that takes very long is shown as it is, and covered again once it has loaded.
  await until(() => editor.canvas.pages.querySelectorAll(running).length === pages.length, 'Not all artifacts run');
}

function openBare(): Promise<unknown> {
  const frames = addresses.map((src, index) => {
    const frame = Object.assign(document.createElement('iframe'), { src });
    frame.setAttribute('sandbox', 'allow-scripts');
    const { left, top } = place(index);
    frame.style.cssText = `position: absolute; left: ${left}px; top: ${top}px; width: 400px; height: 320px`;
    return frame;
  });
  const loaded = frames.map((frame) => new Promise((resolve) => frame.addEventListener('load', resolve)));
  editor.canvas.pages.replaceChildren(...frames);
  return Promise.all(loaded).then(painted);
}

/** A board with 20 running artifacts, against as many bare frames with the same pages. Each of ours lies in a page that keeps it at its host. */
export default {
  limit: 3.2,
  async ours() {
    await clear();
    const applications = await offer(pages.map((page) => withArtifactRuntime(page, { uses3d: false })));
    addresses = await offer(applications.map((address) => aroundPage.replace("'./index.html' + location.search", `'${address}'`)));
    return elapsed(open);
  },
  async bare() {
    await clear();
    addresses = await offer(pages);
    return elapsed(openBare);
  },
} satisfies Benchmark;
