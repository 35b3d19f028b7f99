/** The meeting of a project as its room hears of it: the answer to `ismeetingexist`, sent again with every change. */
export interface MeetingState {
  isMeetingExist: boolean;
  meetingId?: string;
  startuser?: string;
  startuseremail?: string;
  /** The user takes part, in this window or in another. */
  currentUserJoined: boolean;
  /** User names. */
  meetingMembers?: string[];
  membercount?: number;
  presentmode?: boolean;
}

/** `livemeeting`: a meeting on another of the user's boards has started or ended. */
export interface LiveMeeting {
  meetingId: string;
  /** "ended" also says that the user has joined it, and need not be asked any more. */
  state: 'started' | 'ended';
  projectid: string;
  startuser: string;
  presentmode: boolean;
  title: string;
  /** "mindcove" for a board. */
  stamp: string;
  joined: boolean;
}

/** The answer to `livemeetings`. */
export interface LiveMeetingsAnswer {
  meetings: LiveMeeting[];
}
