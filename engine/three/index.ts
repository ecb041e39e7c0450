export { ThreeCanvas, type ThreeCanvasProps } from "./three-canvas.tsx"
