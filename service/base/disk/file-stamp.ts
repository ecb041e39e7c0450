// Whether somebody has touched a file between two looks at it, without reading it.
import type { FileStamp } from "../../../contracts/work/job-sources.ts"

export const fileStamp = ({ size, mtimeMs, ctimeMs, ino }: FileStamp): FileStamp => ({ size, mtimeMs, ctimeMs, ino })

export const stampText = ({ size, mtimeMs, ctimeMs, ino }: FileStamp) => [size, mtimeMs, ctimeMs, ino].join(":")

export const isSameStamp = (a: FileStamp, b: FileStamp) => stampText(a) === stampText(b)
