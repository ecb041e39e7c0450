// Both cuts open on the same pictures.
export * from "./overview.ts"
