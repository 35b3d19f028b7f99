/** The beginning of a request to draw with the shapes of a pack. */
export function getShapeAIPlaceholder(pack: string): string {
  if (pack === 'cloud-isometric') return 'Generate 3D isometric diagram for';
  const subject = subjects.get(pack);
  // A known pack ends in a space, so that more words can follow: 'aws6' gives "Generate AWS
  // architecture for ". One without an entry gets the general sentence.
  return subject ? `Generate ${subject} for ` : 'Generate diagram for...';
}

/**
 * A Map finds nothing but its entries, so a pack called "constructor" has no subject either. It is
 * read only when the function is called.
 */
const subjects = new Map(
  Object.entries({
    bioicons: 'bio science diagram',
    circuits: 'circuit diagram',
    pandid: 'P&ID diagram',
    aws6: 'AWS architecture',
    azure: 'Azure architecture',
    'google-cloud': 'Google Cloud architecture',
    'oracle-cloud': 'Oracle cloud architecture',
    cisco: 'Cisco network architecture',
    'uml-general': 'UML diagram',
    'uml-sketchy': 'sketchy UML diagram',
    kubernetes: 'Kubernetes architecture',
    sap: 'SAP architecture',
    sapbtp: 'SAP BTP architecture',
    sketchy: 'sketchy diagram',
    general3d: '3D flowchart',
    weblayouts: 'web layout diagram',
    mobilelayouts: 'mobile layout diagram',
    general: 'diagram',
  }),
);
