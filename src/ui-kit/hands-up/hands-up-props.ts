/** A student who raised a hand (`coVideo` false) or stands on the podium. */
export interface HandsUpStudent {
  userUuid: string;
  userName: string;
  coVideo: boolean;
}

/** "actived": a hand is up. "forbidden": it can't be raised now. */
export type HandState = 'default' | 'actived' | 'forbidden';
