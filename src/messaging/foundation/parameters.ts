/** Settings of all clients of this page. Whoever loads the client sets them once. */
export interface Parameters {
  /** Pause in ms between two attempts to rebuild a lost connection. */
  RECONNECTING_AP_INTERVAL: number;
  /** How many access points one attempt asks. There is one address, so it changes nothing. */
  RECONNECTING_AP_NUM: number;
  DISABLE_MESSAGE_COMPRESSION: boolean;
}

export const parameters: Parameters = {
  RECONNECTING_AP_INTERVAL: 2000,
  RECONNECTING_AP_NUM: 1,
  DISABLE_MESSAGE_COMPRESSION: false,
};

export function setParameter(values: Partial<Parameters>): void {
  Object.assign(parameters, values);
}
