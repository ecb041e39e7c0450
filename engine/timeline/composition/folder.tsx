import { createContext, type ReactNode, useContext, useMemo } from "react"

/** The names of the enclosing folders, outermost first. */
export const FolderContext = createContext<string[]>([])

/** Groups compositions under a name. */
export function Folder({ name, children }: { name: string; children?: ReactNode }) {
  const outer = useContext(FolderContext)
  const path = useMemo(() => [...outer, name], [outer, name])
  return <FolderContext value={path}>{children}</FolderContext>
}
