/** All fields in which the AI answers a component. The kind that writes one and the component that reads it have its name from here. */
export type AnswerField =
  | 'generatedtext'
  | 'generatedDoc'
  | 'generatedui'
  | 'generatedtable'
  | 'generatedboardtable'
  | 'generatedcharts'
  | 'generateddiagram'
  | 'generatedmindmap'
  | 'generatedtree'
  | 'generatedgraph'
  | 'generatedsimulation'
  | 'generatedfloorplan'
  | 'generatedmaps'
  | 'generatedmapregions'
  | 'generatedstrategymap'
  | 'generatedwireframe'
  | 'generateddesign'
  | 'generatedtodo'
  | 'generatedpoll'
  | 'generatedideas'
  | 'generatedwheel'
  | 'generatedvideoid'
  | 'generatedaudioid'
  | 'generated3dmodelid'
  | 'generatedtitle'
  | 'imageID'
  /** The new content for a part of a table, which says itself which part. */
  | 'tableOp';

/** What came for a component. It may be from a model, so whoever reads a field checks it. */
export type AnswerData = { readonly [Field in AnswerField]?: unknown };

/** An answer as a component takes it. */
export interface Answered {
  readonly data?: AnswerData;
}
