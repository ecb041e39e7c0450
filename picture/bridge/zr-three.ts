export * as fiber from "@react-three/fiber"
export * as three from "three"
export * as remotionThree from "../../engine/three/index.ts"
