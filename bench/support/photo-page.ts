import type { Box } from '#common/utils/geometry.ts';

/** The saved form of a page with a photo in each of these places, which take turns where there are more places. */
export function photoPage(places: readonly Box[], count: number): string {
  const size = '<obj><prop name="width" type="Number">4000</prop><prop name="height" type="Number">3000</prop></obj>';
  const components = places.map(({ x, y, width, height }, index) => {
    const settings = `<property name="imageID" type="String">p${index % count}</property><property name="originalEsize" type="Object">${size}</property>`;
    return `<component type="QZ_ImageComp" eid="i${index}" cid="i${index}" x="${x}" y="${y}" w="${width}" h="${height}"><settings>${settings}</settings></component>`;
  });
  return `<component type="Page" w="0" h="0"><settings></settings><children>${components.join('')}</children></component>`;
}
