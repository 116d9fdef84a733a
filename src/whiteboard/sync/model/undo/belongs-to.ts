/** Whose editing box a screen draws: that of its own member or another one's. */
export enum BelongsTo {
  None = 'none',
  Others = 'others',
  Me = 'me',
}
