const kinds = ['QZ_Rectangle2', 'QZ_Text', 'QZ_Button', 'QZ_Note2', 'QZ_ImageComp', 'QZ_Triangle'];
const components = kinds.map((kind, index) => {
  const place = `x="${index * 150}" y="${index * 10}" w="${100 + index}" h="60"`;
  return `<component type="${kind}" eid="${kind}" cid="${kind}" ${place}><settings></settings></component>`;
});

/** The saved form of a page with six components, each of another kind. */
export const pageOfKinds = `<component type="Page" w="0" h="0"><settings></settings><children>${components.join('')}</children></component>`;
