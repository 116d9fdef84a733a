/** How a client finds its way into the network before it has a gateway. */
export * from './areas';
export * from './choose-server';
export * from './cloud-proxy';
export * from './config-distribute';
export * from './edge-allocation';
export { certifiedHost, toEdgeAddress } from './edge-address';
export * from './user-account';
