export const hasOrigin = (address: string, origin: string): boolean =>
  URL.canParse(address) && new URL(address).origin === origin;
