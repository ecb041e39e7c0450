export { type BundleOptions, type BundleResult, bundle } from "./bundle.ts"
