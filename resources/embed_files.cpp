// Writes files of any kind as C++ source: embed_files OUTPUT.cpp FILE...
// Eight bytes become one 64-bit number, since a compiler reads that far faster than eight separate ones.

#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

int main(int argc, char** argv) {
    if (argc < 2) {
        std::fputs("usage: embed_files OUTPUT.cpp FILE...\n", stderr);
        return 2;
    }
    std::ofstream source(argv[1], std::ios::binary);
    source
        << "#include \"resources/embedded_file.h\"\n\n#include <cstdint>\n\nnamespace tovex::embedded {\nnamespace {\n";
    std::string rows;
    for (int file = 2; file < argc; ++file) {
        std::ifstream input(argv[file], std::ios::binary);
        const std::vector<char> bytes{ std::istreambuf_iterator<char>(input), {} };
        if (bytes.empty()) {
            std::fprintf(stderr, "embed_files: %s could not be read\n", argv[file]);
            return 1;
        }
        const std::string name = "file" + std::to_string(file - 1);
        source << "constexpr std::uint64_t " << name << "[] = {";
        for (std::size_t i = 0; i < bytes.size(); i += 8) {
            std::uint64_t word = 0;  // little-endian, like every machine that runs the plug-in
            for (std::size_t k = 0; k < 8 && i + k < bytes.size(); ++k)
                word |= static_cast<std::uint64_t>(static_cast<unsigned char>(bytes[i + k])) << (8 * k);
            source << (i % 64 == 0 ? "\n" : "") << word << "u,";
        }
        source << "\n};\n";
        rows += "    { \"" + std::filesystem::path(argv[file]).filename().string() + "\", " + name + ", " +
                std::to_string(bytes.size()) + " },\n";
    }
    source << "constexpr File table[] = {\n"
           << rows << "};\n}  // namespace\n\nstd::span<const File> files() {\n    return table;\n}\n}\n";
    source.close();
    return source ? 0 : 1;
}
