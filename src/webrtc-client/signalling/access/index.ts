/**
 * How a client finds its way into the network before it has a gateway. The cloud proxy and the edge
 * allocations are not here: they are loaded by who needs them.
 */
export * from './areas';
export * from './choose-server';
export * from './config-distribute';
export { certifiedHost, toEdgeAddress } from './edge-address';
export * from './user-account';
