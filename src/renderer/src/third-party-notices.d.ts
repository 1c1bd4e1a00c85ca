/** Made by a plugin of the build. */
declare module 'virtual:third-party-notices' {
  const notices: import('./screens/settings/about/notices-record.ts').Notices;
  export default notices;
}
