/** The saved form of a page with so many rectangles. */
export function storedPage(count: number): string {
  const components = Array.from({ length: count }, (_, index) => {
    // Rows of 50, with 30 from one to the next: rectangle 120 stands at x 600, y 60.
    const place = `x="${(index % 50) * 30}" y="${Math.floor(index / 50) * 30}"`;
    const property = (name: string, value: unknown, type = 'String') => `<property name="${name}" type="${type}">${value}</property>`;
    // Sizes run from 10 to 17 and then begin again, so that neighbours in a row differ.
    const settings = property('text', `No. ${index}`) + property('fontSize', 10 + (index % 8), 'Number');
    return `<component type="QZ_Rectangle2" eid="r${index}" cid="r${index}" ${place} w="24" h="20"><settings>${settings}</settings></component>`;
  });
  return `<component type="Page" w="0" h="0"><settings></settings><children>${components.join('')}</children></component>`;
}
