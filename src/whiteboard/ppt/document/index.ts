export * from './fetch';
export * from './fonts';
export * from './load-ppt';
export * from './ppt-document';
export * from './preloader';
export * from './resource-loader';
export * from './shape-params';
export * from './wrap-resource';
