# What our own targets are compiled with. JUCE isn't ours: it builds the same with every preset, so that a sanitizer
# build takes a few seconds longer and not ten minutes.
set(TOVEX_SANITIZE "" CACHE STRING "Sanitizers for our own code, such as address,undefined")

# Our own code compiles without a warning. Exact comparisons and NaN rules decide behaviour, so no option may relax the
# floating-point rules, and fused multiply-adds, which round differently from one machine to the next, stay off.
function(tovex_warnings target)
  if(MSVC)
    target_compile_options(${target} PRIVATE /W4 /fp:precise /utf-8)
  else()
    target_compile_options(${target} PRIVATE -Wall -Wextra -Wshadow -Wconversion -ffp-contract=off
      $<$<CXX_COMPILER_ID:Clang,AppleClang>:-Wno-bitwise-instead-of-logical>)  # a | b, where both have work to do
  endif()
  if(TOVEX_SANITIZE)
    target_compile_options(${target} PRIVATE -fsanitize=${TOVEX_SANITIZE} -fno-sanitize=vptr -fno-omit-frame-pointer -g)
    target_link_options(${target} PUBLIC -fsanitize=${TOVEX_SANITIZE})
  endif()
endfunction()

# Reading the framework's headers takes most of a file's compile time, so they are precompiled once for all libraries
# that use them. Programs are compiled with other flags and have their own. CMAKE_DISABLE_PRECOMPILE_HEADERS=ON builds
# without them, which shows whether each file still includes what it needs.
function(tovex_shares_headers target from)
  target_precompile_headers(${target} REUSE_FROM ${from})
  if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
    target_compile_options(${target} PRIVATE -fpch-preprocess)  # ccache needs it
  endif()
endfunction()
function(tovex_makes_headers target)
  target_precompile_headers(${target} PRIVATE ${ARGN})
  if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
    target_compile_options(${target} PRIVATE -fpch-preprocess)
  endif()
endfunction()
