export * as p5 from "p5"
