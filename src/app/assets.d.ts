/** What the bundler turns into files and texts. */
declare module '*.css';
declare module '*.png' {
  /** The picture as a data address. */
  const address: string;
  export default address;
}
