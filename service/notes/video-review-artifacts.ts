const IMAGES_FOLDER = /(?:^|[\\/])(?:video-review|[^\\/]+\.review)(?:[\\/]|$)/
const NOTES_FILE = /(?:^|[\\/])(?:video-review(?:-state)?|[^\\/]+\.review)\.json(?:\.|$)/

/** An open notes file, its images or a temporary file of its writing: none of them is a source of the user's project. */
export const isReviewArtifact = (file: string): boolean => IMAGES_FOLDER.test(file) || NOTES_FILE.test(file)
