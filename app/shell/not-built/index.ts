/** An area that doesn't exist yet is told so; its own module takes this one's place when it comes. */
export const notBuilt = () => import('./not-built-module').then(module => module.NotBuiltModule);
