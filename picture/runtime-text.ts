import { createContext, useContext } from "react"

export type RuntimeText = (key: string, fallback: string) => string

/** Texts meant for whoever watches in the player, in the workbench's language. Renders keep their source form. */
export const RuntimeI18nContext = createContext<RuntimeText>((_key, fallback) => fallback)

export const useRuntimeText = () => useContext(RuntimeI18nContext)
