// Imported as an asset of the bundle, a font is the address of its file.
declare module "*.woff2" {
  const address: string
  export default address
}
