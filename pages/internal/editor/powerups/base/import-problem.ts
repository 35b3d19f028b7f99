/** Why a text is not read as a document, in a sentence for the user. */
export class ImportProblem extends Error {}
