import forms from '#editor/components/forms/catalogue.ts';
import { amount } from './benchmark.ts';
import { opening } from './support/opening.ts';

const kinds = Object.values(forms.groups).flat();
const components = Array.from({ length: amount(2000, 100) }, (_, index) => {
  const place = `x="${(index % 20) * 150}" y="${Math.floor(index / 20) * 50}" w="140" h="40"`;
  return `<component type="${kinds[index % kinds.length]?.n}" eid="c${index}" cid="c${index}" ${place}><settings></settings></component>`;
});

/** Opening a page of 2,000 form controls of all kinds, against the bare browser inserting the same finished markup. */
export default await opening(
  `<component type="Page" w="0" h="0"><settings></settings><children>${components.join('')}</children></component>`,
  0.4,
);
