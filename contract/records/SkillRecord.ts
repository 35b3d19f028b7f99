/** A skill as the library shows it. */
export interface SkillRecord {
  id: string;
  name: string;
  description: string;
  category: string;
  /** A listing leaves it out. */
  configJson: string;
  outputType: string;
  /** The address of a picture, or empty. */
  titleIcon: string;
  tags: string;
  /** The user name of the author. People outside the team only learn the name. */
  submitter: string;
  submitterName: string;
  clientId: string;
  /** Everybody finds it. */
  approved: boolean;
  /** The author wants everybody to find it. */
  isOffered: boolean;
  createDate: Date;
  downloads: number;
}
