/** Pictures are built into the host as data addresses. */
declare module '*.png' {
  const address: string;
  export default address;
}
