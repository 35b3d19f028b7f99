/*
 * Spreads notes 180 wide over rows of 20, with 210 from one to the next: note 45 stands at x 1050,
 * y 420.
 */
import { pageXML } from '../../tests/harness/open-project.ts';

/** A board with so many notes in rows. */
export const notesXML = (count: number): string =>
  pageXML(
    Array.from({ length: count }, (_, index) => {
      const place = `x="${(index % 20) * 210}" y="${Math.floor(index / 20) * 210}" w="180" h="180"`;
      const text = `<property name="text" type="String">Ask pilot team ${index}</property>`;
      return `<component type="QZ_Note2" eid="n${index}" cid="n${index}" ${place}><settings>${text}</settings></component>`;
    }),
  );
